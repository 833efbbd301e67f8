// How new pages join those that the wiki has.
import { buildGeneratedPageId } from '../pages'
import { sortPages, type WikiPageKind, type WikiPageRecord, type WikiRecord } from '../record'

/** Where pages of one generation request belong. */
export type PageGroup = Pick<WikiPageRecord, 'requestId' | 'pageGroupId' | 'pageGroupTitle'>

/**
 * Only pages that stand for the wiki as a whole are replaced: those of the given kinds leave, and a page that takes the
 * place of another keeps its group.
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
      draft: old?.draft, // its form may be open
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

/** What the learner has written himself stays as a note. Its id follows from the page, since this may run twice. */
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
