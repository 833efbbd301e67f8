// A converted PDF in the side panel: its items, and their places in the PDF.
import { isEqual } from 'es-toolkit'
import { makeObservable, observableRef, runInAction } from 'mobx'
import { customEvents, eventBus } from '../../common/events'
import type { Sivu } from '../../common/host'
import type { Stores } from '../../common/inject'
import { type ParsePaths, parsePathsOf } from '../../common/parse-result'
import type { LibraryFileRecord } from '../../common/types'
import { loadLayoutContents, loadParseContent } from './load-content'
import { Layout } from './model/layout'
import {
  createParsePanelItem,
  getRenderableParseItems,
  type PanelItem,
  type ParseItem,
} from './model/parse-item'
import { ParsedTranslations } from './parsed-translations'

export type ParsedContent =
  { status: 'loading' } | { status: 'failed'; error: unknown } | { status: 'shown'; items: PanelItem[] }

/** The colour of a located item in the PDF. */
const LOCATED_COLOR = '#ffeb3b'

export class ParsedDocument {
  content: ParsedContent = { status: 'loading' }
  layout = new Layout()
  /** The position of the item at the top of the view, for coming back from another tab. */
  readingPosition = 0
  readonly translations: ParsedTranslations

  readonly #host: Pick<Sivu, 'file'>
  #file: LibraryFileRecord
  /** The loaded items from which `content` was created. */
  #loaded: ParseItem[] | undefined
  #loadCount = 0
  #layoutLoad: Promise<void> = Promise.resolve()

  constructor(
    host: Pick<Sivu, 'file'>,
    stores: Pick<Stores, 'translateService' | 'translatesStore'>,
    file: LibraryFileRecord,
  ) {
    this.#host = host
    this.#file = file
    this.translations = new ParsedTranslations(stores)
    makeObservable(this, { content: observableRef, layout: observableRef })
  }

  get file(): LibraryFileRecord {
    return this.#file
  }

  get paths(): ParsePaths {
    return parsePathsOf(this.#file)
  }

  get items(): PanelItem[] {
    return this.content.status === 'shown' ? this.content.items : []
  }

  /** Loads at the first call and after each new conversion, which writes to the same paths as the last one. */
  async setFile(file: LibraryFileRecord) {
    const isLoaded = this.#loadCount > 0 && file.parseData === this.#file.parseData
    this.#file = file
    if (!isLoaded) await this.load()
  }

  /** Never rejects. The shown content stays until the new one has loaded. */
  load = async () => {
    const load = ++this.#loadCount
    const place = { path: this.paths.contentPath, workspaceId: this.#file.workspaceId }
    if (this.content.status === 'failed') this.#show({ status: 'loading' })
    try {
      const loaded = await loadParseContent(this.#host, place.path)
      if (load !== this.#loadCount) return
      if (!isEqual(loaded, this.#loaded)) {
        this.#show({ status: 'shown', items: getRenderableParseItems(loaded).map(createParsePanelItem) })
        this.#loaded = loaded
      }
    } catch (error) {
      if (load !== this.#loadCount) return
      return this.#show({ status: 'failed', error })
    }
    this.#layoutLoad = this.#loadLayout(load)
    await Promise.all([this.translations.load(place), this.#layoutLoad])
  }

  /** Shows the item in the open PDF. The text can be clicked before the layout has loaded. */
  async locate(item: PanelItem) {
    await this.#layoutLoad
    const position = this.layout.locateParseItem(item)
    if (!position) return
    const { pageIndex: pageLabel, text } = position
    const annotation = { position, pageLabel, text, type: 'translate', from: 'parseMd', color: LOCATED_COLOR }
    const message = { type: 'parse-md-item-click', fileId: this.#file.fileId, annotation }
    eventBus.emit(customEvents.RendererMessage, message)
  }

  dispose() {
    this.#loadCount++
    this.translations.dispose()
  }

  #show(content: ParsedContent) {
    this.#loaded = undefined
    this.readingPosition = 0
    runInAction(() => {
      this.content = content
      this.layout = new Layout()
      this.translations.setItems(this.items)
    })
  }

  /** Without a layout the text is still readable. */
  async #loadLayout(load: number) {
    try {
      const layout = await loadLayoutContents(this.#host, this.paths.contentPath)
      if (load !== this.#loadCount) return
      runInAction(() => {
        this.layout = layout
      })
    } catch (error) {
      console.warn('loadLayoutContents failed, continue rendering content:', error)
    }
  }
}
