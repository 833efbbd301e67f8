// Answers the page's request for its characters, within the engine's worker (see `patch.js`).
import { GlyphCollector } from './glyphs'
import { toLetters } from './letters'
import { type PackedCharacters, pack } from './packed'
import { markBreaks } from './text-flow'

export { noteReversal } from './glyphs'

interface EnginePage {
  extractTextContent(options: object): Promise<void>
}

const ignoredText = { enqueue() {}, ready: Promise.resolve(), desiredSize: Number.MAX_SAFE_INTEGER }

export async function readPageCharacters(
  page: EnginePage,
  job: { handler: unknown; task: unknown },
  orderText: (text: string, level: number, isVertical: boolean) => unknown,
): Promise<PackedCharacters> {
  const intersector = new GlyphCollector(orderText)
  await page.extractTextContent({
    ...job,
    intersector,
    sink: ignoredText,
    includeMarkedContent: false,
    disableNormalization: true,
  })
  const letters = toLetters(intersector.content)
  markBreaks(letters)
  return pack(letters)
}
