// Answers the page's requests for its text, within the engine's worker (see `patch.js`).
import type { TextMatch, TextSearchRequest } from '../../../base/pdf/viewer-page'
import { DocumentText, type EngineDocument, type Job } from './document-text'
import type { EngineOrder } from './glyphs'
import { type PackedCharacters, pack } from './packed'
import { TextSearch } from './search/text-search'
import { markWords } from './text-flow'
import { type OwnLink, TextLinkFinder, type TextLinks } from './text-links'

export { noteReversal } from './glyphs'

interface Question {
  pageIndex: number
}

type Request<Asked> = [document: EngineDocument, question: Asked, job: Job, orderText: EngineOrder]

export const textRequests = {
  async GetPageCharacters(
    ...[document, { pageIndex }, job, orderText]: Request<Question>
  ): Promise<PackedCharacters> {
    const { letters } = await textOf(document, orderText).getRunningPage(pageIndex, job)
    markWords(letters)
    return pack(letters)
  },

  FindText(
    ...[document, { pageIndex, maxPages, ...query }, job, orderText]: Request<TextSearchRequest>
  ): Promise<TextMatch[][]> {
    const search = searches.get(document) ?? new TextSearch(textOf(document, orderText))
    searches.set(document, search)
    return search.find(query, pageIndex, maxPages, job)
  },

  GetTextLinks(
    ...[document, { pageIndex, ownLinks }, job, orderText]: Request<Question & { ownLinks: OwnLink[] }>
  ): Promise<TextLinks> {
    const finder = finders.get(document) ?? new TextLinkFinder(textOf(document, orderText))
    finders.set(document, finder)
    return finder.find(pageIndex, ownLinks, job)
  },
}

const texts = new WeakMap<EngineDocument, DocumentText>()
const finders = new WeakMap<EngineDocument, TextLinkFinder>()
const searches = new WeakMap<EngineDocument, TextSearch>()

function textOf(document: EngineDocument, orderText: EngineOrder): DocumentText {
  const text = texts.get(document) ?? new DocumentText(document, orderText)
  texts.set(document, text)
  return text
}
