// Answers the page's requests for its characters, within the engine's worker (see `patch.js`).
import type { PageText } from '../../../ui/reader/core/viewer-page'
import { DocumentText, type EngineDocument, type Job } from './document-text'
import type { EngineOrder } from './glyphs'
import { markHyphens } from './hyphens'
import { type PackedCharacters, pack, toPageText } from './packed'
import { markHeads } from './running-heads'
import { markGaps, markWords } from './text-flow'
import type { TextPage } from './text-page'

export { noteReversal } from './glyphs'

type Request = [document: EngineDocument, pageIndex: number, job: Job, orderText: EngineOrder]

/** Books have one head on their left pages and another on their right ones. */
const NEIGHBOURS = [1, -1, 2, -2]

export async function readPageCharacters(
  ...[document, pageIndex, job, orderText]: Request
): Promise<PackedCharacters> {
  const text = DocumentText.of(document, orderText)
  const page = await text.getPage(pageIndex, job)
  const neighbours = new Map<number, TextPage>()
  for (const distance of NEIGHBOURS) {
    const neighbour = await text.findPage(pageIndex + distance, job)
    if (neighbour) neighbours.set(distance, neighbour)
  }
  markHeads(page, neighbours)
  markHyphens(page, neighbours)
  markWords(page.letters)
  return pack(page.letters)
}

/** For searching, where speed counts and heads are text like any other. */
export async function readPageText(...[document, pageIndex, job, orderText]: Request): Promise<PageText> {
  const letters = await DocumentText.of(document, orderText).readLetters(pageIndex, job)
  markGaps(letters)
  return toPageText(letters)
}
