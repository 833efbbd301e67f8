// The objects that the desktop reads and calls over D-Bus. Two protocols define the names of their members.
import { parse } from 'node:path'
import { interface as dbusInterface, Variant } from '@jellybrick/dbus-next'
import type { TrayMenuItem, TrayOptions } from '../types'

export const ITEM_PATH = '/StatusNotifierItem'
export const MENU_PATH = '/MenuBar'

class DBusObject extends dbusInterface.Interface {
  constructor(name: string) {
    super(name)
    // The library's constructor hides what `configureMembers` has put on the prototype.
    for (const key of ['$methods', '$properties', '$signals'] as const) delete this[key]
  }
}

const readOnly = (signatures: Record<string, string>) =>
  Object.fromEntries(
    Object.entries(signatures).map(([name, signature]) => [name, { signature, access: 'read' as const }]),
  )

export class StatusNotifierItem extends DBusObject {
  readonly Category = 'ApplicationStatus'
  readonly Id = 'sivu'
  readonly Status = 'Active'
  readonly Menu = MENU_PATH
  readonly ItemIsMenu = false
  readonly Title: string
  readonly IconThemePath: string
  readonly IconName: string
  readonly ToolTip: [iconName: string, pixmaps: [], title: string, text: string]

  constructor(private readonly options: TrayOptions) {
    super('org.kde.StatusNotifierItem')
    const { dir, name } = parse(options.icon)
    this.Title = options.tooltip
    this.IconThemePath = dir
    this.IconName = name
    this.ToolTip = ['', [], options.tooltip, '']
  }

  Activate() {
    this.options.onClick()
  }
}

StatusNotifierItem.configureMembers({
  properties: readOnly({
    Category: 's',
    Id: 's',
    Status: 's',
    Title: 's',
    ToolTip: '(sa(iiay)ss)',
    IconThemePath: 's',
    IconName: 's',
    Menu: 'o',
    ItemIsMenu: 'b',
  }),
  methods: { Activate: { inSignature: 'ii' } },
})

type Properties = Record<string, Variant>

const ROOT_ID = 0
const REVISION = 1 // The menu never changes.

/** The id of an item is its place in the menu, counted from 1. */
export class TrayMenu extends DBusObject {
  readonly Version = 3
  readonly Status = 'normal'

  constructor(private readonly items: (TrayMenuItem | null)[]) {
    super('com.canonical.dbusmenu')
  }

  GetLayout(parentId: number) {
    const childIds = parentId === ROOT_ID ? this.#ids : []
    const children = childIds.map((id) => new Variant('(ia{sv}av)', [id, this.#propertiesOf(id), []]))
    return [REVISION, [parentId, this.#propertiesOf(parentId), children]]
  }

  /** An empty list of ids means all items. */
  GetGroupProperties(ids: number[]) {
    return (ids.length ? ids : this.#ids).map((id) => [id, this.#propertiesOf(id)])
  }

  Event(id: number, kind: string) {
    if (kind === 'clicked') this.items[id - 1]?.onClick()
  }

  /** Returns the ids that were not found. */
  EventGroup(events: [id: number, kind: string][]) {
    for (const [id, kind] of events) this.Event(id, kind)
    return events.map(([id]) => id).filter((id) => id < ROOT_ID || id > this.items.length)
  }

  /** Returns false, because the menu never has to be read again. */
  AboutToShow() {
    return false
  }

  AboutToShowGroup() {
    return [[], []]
  }

  get #ids() {
    return this.items.map((_, index) => index + 1)
  }

  #propertiesOf(id: number): Properties {
    if (id === ROOT_ID) return { 'children-display': new Variant('s', 'submenu') }
    const item = this.items[id - 1]
    return item ? { label: new Variant('s', item.label) } : { type: new Variant('s', 'separator') }
  }
}

TrayMenu.configureMembers({
  properties: readOnly({ Version: 'u', Status: 's' }),
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    Event: { inSignature: 'isvu' },
    EventGroup: { inSignature: 'a(isvu)', outSignature: 'ai' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
    AboutToShowGroup: { inSignature: 'ai', outSignature: 'aiai' },
  },
})
