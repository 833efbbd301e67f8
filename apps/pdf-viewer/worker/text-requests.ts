// Answers the page's requests for its text, within the engine's worker (see `patch.js`).
import type { TextMatch, TextSearchRequest } from '../../../base/pdf/viewer-page'
import { DocumentText, type EngineDocument, type Job } from './document-text'
import { type PackedCharacters, pack } from './packed'
import { TextSearch } from './search/text-search'
import { markWords } from './text-flow'
import { type OwnLink, TextLinkFinder, type TextLinks } from './text-links'

interface Question {
  pageIndex: number
}

type Request<Asked> = [document: EngineDocument, question: Asked, job: Job]

export const textRequests = {
  async GetPageCharacters(...[document, { pageIndex }, job]: Request<Question>): Promise<PackedCharacters> {
    const { letters } = await textOf(document).getRunningPage(pageIndex, job)
    markWords(letters)
    return pack(letters)
  },

  FindText(
    ...[document, { pageIndex, maxPages, ...query }, job]: Request<TextSearchRequest>
  ): Promise<TextMatch[][]> {
    const search = searches.get(document) ?? new TextSearch(textOf(document))
    searches.set(document, search)
    return search.find(query, pageIndex, maxPages, job)
  },

  GetTextLinks(
    ...[document, { pageIndex, ownLinks }, job]: Request<Question & { ownLinks: OwnLink[] }>
  ): Promise<TextLinks> {
    const finder = finders.get(document) ?? new TextLinkFinder(textOf(document))
    finders.set(document, finder)
    return finder.find(pageIndex, ownLinks, job)
  },
}

const texts = new WeakMap<EngineDocument, DocumentText>()
const finders = new WeakMap<EngineDocument, TextLinkFinder>()
const searches = new WeakMap<EngineDocument, TextSearch>()

function textOf(document: EngineDocument): DocumentText {
  const text = texts.get(document) ?? new DocumentText(document)
  texts.set(document, text)
  return text
}
