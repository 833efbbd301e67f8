// Answers the page's requests for its characters, within the engine's worker (see `patch.js`).
import type { PageText } from '../../../ui/reader/core/viewer-page'
import { GlyphCollector } from './glyphs'
import { type Letter, toLetters } from './letters'
import { type PackedCharacters, pack, toPageText } from './packed'
import { markGaps, markParts } from './text-flow'

export { noteReversal } from './glyphs'

interface EnginePage {
  extractTextContent(options: object): Promise<void>
}

const ignoredText = { enqueue() {}, ready: Promise.resolve(), desiredSize: Number.MAX_SAFE_INTEGER }

type Job = [
  page: EnginePage,
  job: { handler: unknown; task: unknown },
  orderText: (text: string, level: number, isVertical: boolean) => unknown,
]

export async function readPageCharacters(...job: Job): Promise<PackedCharacters> {
  const letters = await readLetters(...job)
  markParts(letters)
  return pack(letters)
}

export const readPageText = async (...job: Job): Promise<PageText> => toPageText(await readLetters(...job))

async function readLetters(...[page, job, orderText]: Job): Promise<Letter[]> {
  const intersector = new GlyphCollector(orderText)
  await page.extractTextContent({
    ...job,
    intersector,
    sink: ignoredText,
    includeMarkedContent: false,
    disableNormalization: true,
  })
  const letters = toLetters(intersector.content)
  markGaps(letters)
  return letters
}
