// Shows a tray icon with the StatusNotifierItem protocol. The icon is exported on a connection of its own and
// registered with the desktop's watcher, which removes it when that connection closes, even if the host is killed.
import type { EventEmitter } from 'node:events'
import { Message, type MessageBus, sessionBus } from '@jellybrick/dbus-next'
import { promiseWithTimeout } from '../../../base/timeout'
import type { TrayOptions } from '../types'
import { ITEM_PATH, MENU_PATH, StatusNotifierItem, TrayMenu } from './dbus-objects'

const WATCHER = 'org.kde.StatusNotifierWatcher'
const BUS = 'org.freedesktop.DBus'
const REPLY_TIMEOUT_MS = 5000

/** Returns false when the desktop has no tray, or when the bus can't be reached. */
export function hasTray(busAddress: string): Promise<boolean> {
  return new Promise((resolve) => {
    const bus = connect(busAddress, () => resolve(false))
    promiseWithTimeout(hasWatcher(bus), REPLY_TIMEOUT_MS, 'The session bus does not reply')
      .then(resolve, () => resolve(false))
      .finally(() => bus.disconnect())
  })
}

export class DBusTrayIcon {
  readonly #bus: MessageBus
  #isDisposed = false

  constructor(
    busAddress: string,
    private readonly options: TrayOptions,
  ) {
    this.#bus = connect(busAddress, (error) => this.#report(error))
    this.#bus.export(ITEM_PATH, new StatusNotifierItem(options))
    this.#bus.export(MENU_PATH, new TrayMenu(options.menu))
    this.#followWatcher().catch((error) => this.#report(error))
  }

  dispose() {
    this.#isDisposed = true
    // Closing a connection that is still being made has no effect.
    if (this.#bus.name) this.#bus.disconnect()
    else this.#bus.once('connect', () => this.#bus.disconnect())
  }

  /** The desktop's panel may start after us, and forgets all icons when it restarts. */
  async #followWatcher() {
    this.#bus.on('message', ({ sender, member, body: [name, , owner] }) => {
      if (sender !== BUS || member !== 'NameOwnerChanged' || name !== WATCHER || !owner) return
      this.#register().catch((error) => this.#report(error))
    })
    await callBus(
      this.#bus,
      'AddMatch',
      `type='signal',sender='${BUS}',member='NameOwnerChanged',arg0='${WATCHER}'`,
    )
    if (await hasWatcher(this.#bus)) await this.#register()
  }

  async #register() {
    const target = { destination: WATCHER, path: '/StatusNotifierWatcher', interface: WATCHER }
    await this.#bus.call(
      new Message({
        ...target,
        member: 'RegisterStatusNotifierItem',
        signature: 's',
        body: [this.#bus.name],
      }),
    )
  }

  #report(error: unknown) {
    if (!this.#isDisposed) this.options.onError(error)
  }
}

function connect(busAddress: string, onError: (error: Error) => void): MessageBus {
  const bus = sessionBus({ busAddress })
  ;(bus as EventEmitter).on('error', onError) // The library's types lack this event.
  return bus
}

const hasWatcher = async (bus: MessageBus) => (await callBus(bus, 'NameHasOwner', WATCHER))?.body[0] === true

const callBus = (bus: MessageBus, member: string, argument: string) =>
  bus.call(
    new Message({
      destination: BUS,
      path: '/org/freedesktop/DBus',
      interface: BUS,
      member,
      signature: 's',
      body: [argument],
    }),
  )
