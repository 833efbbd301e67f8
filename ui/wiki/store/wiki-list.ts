// The learning wikis of the workspace, in one list of the workspace session. Only changed records are sent to the host.
import type { Sivu } from '../../common/host'
import type { WorkspaceList, WorkspaceSession } from '../../library'
import { normalizeWiki, type WikiRecord } from '../record'
import { endRunningWork } from './running-work'

type Wikis = readonly WikiRecord[]

export class WikiList {
  readonly #host: Sivu
  readonly #session: WorkspaceSession
  readonly #list: WorkspaceList<Wikis>
  /** Records that are equal to their file. Records are replaced, never changed in place. */
  readonly #stored = new WeakSet<WikiRecord>()
  /** Deleted wikis whose files still exist. */
  readonly #deletedIds = new Set<string>()
  /**
   * True until the first load. Work that a record lists as running was then interrupted; in later loads it may run on
   * another computer that shares the library.
   */
  #isFirstLoad = true

  constructor(
    host: Sivu,
    session: WorkspaceSession,
    private readonly isBusy: (wikiId: string) => boolean,
  ) {
    this.#host = host
    this.#session = session
    this.#list = session.list<Wikis>({
      name: 'learning wikis',
      initial: [],
      load: () => this.#load(),
      save: (wikis, base) => this.#save(wikis, base),
    })
    session.register({
      reload: () => this.#saveInterrupted(),
      leave: () => {
        this.#isFirstLoad = true
      },
    })
  }

  get value(): Wikis {
    return this.#list.value
  }

  get isOpen(): boolean {
    return this.#list.isOpen
  }

  find = (wikiId: string): WikiRecord | undefined => this.value.find((wiki) => wiki.wikiId === wikiId)

  /** Adds a wiki and shows it at once. Resolves when it is stored. */
  add(wiki: WikiRecord): Promise<void> {
    return this.#session.change(this.#list, (wikis) => [wiki, ...wikis.filter(isNot(wiki.wikiId))])
  }

  async remove(wikiId: string) {
    this.#deletedIds.add(wikiId)
    await this.#session.change(this.#list, (wikis) => wikis.filter(isNot(wikiId)))
  }

  /**
   * Changes a wiki and resolves when it is stored. `update` may run again on a reloaded record, so ids and times must
   * be created outside of it.
   */
  change(wikiId: string, update: (wiki: WikiRecord) => WikiRecord, updatedAt = Date.now()): Promise<void> {
    return this.changeAll((wiki) => (wiki.wikiId === wikiId ? update(wiki) : wiki), updatedAt)
  }

  /** Changes all wikis. Those for which `update` returns the same record are not stored again. */
  async changeAll(update: (wiki: WikiRecord) => WikiRecord, updatedAt = Date.now()) {
    await this.#session.change(this.#list, (wikis) =>
      wikis.map((wiki) => {
        const changed = update(wiki)
        return changed === wiki ? wiki : normalizeWiki({ ...changed, updatedAt })
      }),
    )
  }

  async #load(): Promise<Wikis> {
    const now = Date.now()
    const wikis = (await this.#host.file.getWikiData()).map(normalizeWiki)
    for (const wiki of wikis) this.#stored.add(wiki)
    const isRunning = ({ wikiId }: WikiRecord) => !this.#isFirstLoad || this.isBusy(wikiId)
    const shown = wikis
      .toSorted((a, b) => b.updatedAt - a.updatedAt)
      .map((wiki) => (isRunning(wiki) ? wiki : endRunningWork(wiki, '已中断。', now)))
    this.#isFirstLoad = false
    return shown
  }

  async #save(wikis: Wikis, base?: Wikis) {
    const deletedIds = [...this.#deletedIds].filter((wikiId) => wikis.every(isNot(wikiId)))
    await Promise.all([
      ...wikis.filter((wiki) => !this.#stored.has(wiki)).map((wiki) => this.#saveWiki(wiki, base)),
      ...deletedIds.map((wikiId) => this.#deleteFile(wikiId)),
    ])
  }

  async #saveWiki(wiki: WikiRecord, base?: Wikis) {
    const changed = base?.find(({ wikiId }) => wikiId === wiki.wikiId)
    await this.#host.file.saveWikiDataItem({ ...wiki }, changed && { ...changed })
    this.#stored.add(wiki)
  }

  async #deleteFile(wikiId: string) {
    await this.#host.file.deleteWikiDataItem(wikiId)
    this.#deletedIds.delete(wikiId)
  }

  /**
   * Stores work that was marked as interrupted. `updatedAt` is unchanged, so that the wiki of another computer, on
   * which the work may still run, counts as newer in a sync.
   */
  async #saveInterrupted() {
    if (!this.isOpen || this.value.every((wiki) => this.#stored.has(wiki))) return
    await this.#session.change(this.#list, (wikis) => wikis)
  }
}

const isNot = (wikiId: string) => (wiki: WikiRecord) => wiki.wikiId !== wikiId
