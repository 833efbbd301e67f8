import { DelayedSave } from '../../common/delayed-save'
import type { PageDraft, WikiPageRecord } from '../record'
import type { WikiList } from './wiki-list'

/**
 * Keeps the input in the forms of pages. A draft is stored beside the page's own text, which changes only when the form
 * is saved.
 */
export class PageDrafts {
  /**
   * The changes of each page that are not stored in the record yet. An undefined draft means that the form was closed.
   */
  readonly #unsaved = new Map<string, { wikiId: string; draft: PageDraft | undefined }>()
  readonly #saving = new DelayedSave(() => this.flush().catch(() => {}))

  constructor(private readonly wikis: WikiList) {}

  /** Returns undefined when the page is not being edited. */
  of = ({ pageId, draft }: WikiPageRecord): PageDraft | undefined => {
    const unsaved = this.#unsaved.get(pageId)
    return unsaved ? unsaved.draft : draft
  }

  /** Changes the draft of a page. Without a draft the form counts as closed. */
  change(wikiId: string, pageId: string, draft?: PageDraft) {
    this.#unsaved.set(pageId, { wikiId, draft })
    this.#saving.schedule()
  }

  /** Drops the unsaved draft, since the page has a new text. */
  forget(pageId: string) {
    this.#unsaved.delete(pageId)
  }

  /** Resolves when the host has stored all drafts. */
  async flush() {
    this.#saving.cancel()
    const changes = [...this.#unsaved].map(([pageId, { wikiId, draft }]) =>
      this.wikis.change(wikiId, (wiki) => ({
        ...wiki,
        pages: wiki.pages.map((page) => (page.pageId === pageId ? { ...page, draft } : page)),
      })),
    )
    this.#unsaved.clear()
    await Promise.all(changes)
  }
}
