/*
 * Edits the tags of the workspace without holding a copy: reads come from the shared library
 * lists, and edits go through the session, which gets a new map instead of a changed one. Edits
 * return the tags as an array. A reload also gives ids to tags stored without them.
 */
import type { Tag } from '../../common/types'
import type { WorkspaceSession } from '../session'
import type { DataStore } from './data-store'
import type { LibraryLists } from './library-lists'

export class TagStore {
  readonly #session: WorkspaceSession
  readonly #lists: LibraryLists
  readonly #dataStore: DataStore

  constructor(session: WorkspaceSession, lists: LibraryLists, dataStore: DataStore) {
    this.#session = session
    this.#lists = lists
    this.#dataStore = dataStore
    session.register({ reload: () => this.#addMissingIds() })
  }

  /** By id, oldest first. */
  get tags(): Map<string, Tag> {
    return this.#lists.tags.value
  }

  initData = () => this.#session.reload()

  /** Adds a tag, or replaces the one with the same id in its place. Returns all tags. */
  addTag(tag?: Tag): Tag[] {
    if (tag) this.#session.change(this.#lists.tags, (tags) => new Map(tags).set(tag.uuid, tag))
    return [...this.tags.values()]
  }

  updateTag = (tag: Tag) => this.addTag(tag)

  deleteTag({ uuid }: Pick<Tag, 'uuid'>): Tag[] {
    this.#session.change(this.#lists.tags, (tags) => new Map([...tags].filter(([other]) => other !== uuid)))
    // Not awaited, so the tags are returned before the documents are necessarily updated.
    void this.#dataStore.removeTagFromFiles(uuid)
    return [...this.tags.values()]
  }

  #addMissingIds() {
    // The map key supplies a missing id. Without this early return, every reload would cause a
    // change.
    if ([...this.tags.values()].every((tag) => tag.uuid)) return
    this.#session.change(
      this.#lists.tags,
      (tags) => new Map([...tags].map(([uuid, tag]) => [uuid, { ...tag, uuid }])),
    )
  }
}
