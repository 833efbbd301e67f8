import { DelayedSave } from '../../common/delayed-save'
import type { PageDraft, WikiPageRecord } from '../record'
import type { WikiList } from './wiki-list'

/** What stands in the open forms of pages. It is stored beside the page's own text, which stays until the form is saved. */
export class PageDrafts {
  /** By page: drafts that are not part of the record yet, and forms that were left since. */
  readonly #unsaved = new Map<string, { wikiId: string; draft: PageDraft | undefined }>()
  readonly #saving = new DelayedSave(() => this.flush().catch(() => {}))

  constructor(private readonly wikis: WikiList) {}

  /** Undefined when the page is not being edited. */
  of = ({ pageId, draft }: WikiPageRecord): PageDraft | undefined => {
    const unsaved = this.#unsaved.get(pageId)
    return unsaved ? unsaved.draft : draft
  }

  /** Without a draft the form has been left. */
  change(wikiId: string, pageId: string, draft?: PageDraft) {
    this.#unsaved.set(pageId, { wikiId, draft })
    this.#saving.schedule()
  }

  /** The page has got a new text, and no draft. */
  forget(pageId: string) {
    this.#unsaved.delete(pageId)
  }

  /** Resolves when the host has stored all of it. */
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
