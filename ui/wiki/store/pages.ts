// Adds new pages to those of a wiki.
import { buildGeneratedPageId } from '../pages'
import { sortPages, type WikiPageKind, type WikiPageRecord, type WikiRecord } from '../record'

/** The generation request to which a page belongs. */
export type PageGroup = Pick<WikiPageRecord, 'requestId' | 'pageGroupId' | 'pageGroupTitle'>

/**
 * Replaces the pages of the given kinds that cover the whole wiki. Pages of generation requests are kept, and a new
 * page stays in the group of the page that it replaces.
 */
export function replaceGeneratedPages(
  { wikiId, pages }: WikiRecord,
  newPages: WikiPageRecord[],
  kinds: readonly WikiPageKind[],
): WikiPageRecord[] {
  const joinedIds = new Set(newPages.map(({ pageId }) => pageId))
  const replacedIds = new Set(kinds.map((kind) => buildGeneratedPageId(wikiId, kind)))
  const joined = newPages.map((page) => {
    const old = pages.find(({ pageId }) => pageId === page.pageId)
    return {
      ...page,
      draft: old?.draft, // The form of the old page may be open.
      requestId: page.requestId ?? old?.requestId,
      pageGroupId: page.pageGroupId ?? old?.pageGroupId,
      pageGroupTitle: page.pageGroupTitle ?? old?.pageGroupTitle,
    }
  })
  const kept = pages.flatMap((page) =>
    replacedIds.has(page.pageId) ? keepEdited(page, joinedIds.has(page.pageId)) : page,
  )
  return [...joined, ...kept]
}

/**
 * Keeps a page that the learner has edited as a note. Its id is derived from the page, since this function may run
 * twice for one change.
 */
function keepEdited(page: WikiPageRecord, hasSuccessor: boolean): WikiPageRecord[] {
  const draft = hasSuccessor ? undefined : page.draft
  if (page.editedAt === undefined && !draft) return []
  const pageId = `${page.pageId}-${page.editedAt ?? page.updatedAt}`
  return [{ ...page, pageId, draft, pageKind: 'manual_note' }]
}

export const addRequestPages = (pages: WikiPageRecord[], newPages: WikiPageRecord[]): WikiPageRecord[] => {
  const newIds = new Set(newPages.map(({ pageId }) => pageId))
  return [...newPages, ...sortPages(pages.filter(({ pageId }) => !newIds.has(pageId)))]
}
