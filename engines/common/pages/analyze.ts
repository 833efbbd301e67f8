// The page analysis: from a PDF to the blocks of its pages, in reading order.
import type { PDFDocumentProxy } from 'pdfjs-host/legacy/build/pdf.mjs'
import { addLinks } from './content/links'
import { frameOf, readPageContent } from './content/page-content'
import { glyphsOfRecognizedLines, needsRecognition, type RecognizedLine, readInk } from './content/scans'
import { type BodyType, BodyTypeCounter } from './layout/body-type'
import { layOutPage, type SegmentedPage } from './layout/page-layout'
import { findSegments } from './layout/segments'
import type { AnalyzedPage } from './model'
import { drawPage } from './pdf-file'
import { TextFlow } from './text/flow'

export interface Recognition {
  /** Also recognises pages that have text of their own. */
  everyPage: boolean
  recognize(encodePng: () => Promise<Buffer>, pageIndex: number): Promise<RecognizedLine[]>
}

/** Running heads alternate between left and right pages, so a page is compared with others up to this far away. */
const NEIGHBOUR_DISTANCE = 2
const RECOGNITION_SCALE = 2.5
const INK_SCALE = 1

/**
 * Yields the pages of the given indexes, which must ascend. Only a few pages are in memory at a time.
 * Without `recognition` a page without text has no text blocks.
 */
export async function* analyzePages(
  document: PDFDocumentProxy,
  indexes: readonly number[],
  recognition?: Recognition,
): AsyncGenerator<AnalyzedPage> {
  const wanted = new Set(indexes)
  const loaded = new Map<number, SegmentedPage>()
  const bodyType = new BodyTypeCounter()
  const flow = new TextFlow()
  for (const index of indexes) {
    for (const old of loaded.keys()) if (old < index - NEIGHBOUR_DISTANCE) loaded.delete(old)
    const last = Math.min(document.numPages - 1, index + NEIGHBOUR_DISTANCE)
    const added: SegmentedPage[] = []
    for (let near = Math.max(0, index - NEIGHBOUR_DISTANCE); near <= last; near++) {
      if (loaded.has(near)) continue
      const page = await loadPage(document, near, wanted.has(near), recognition)
      loaded.set(near, page)
      flow.collectWords(page.segments)
      if (!page.isScan) added.push(page)
    }
    const othersThan = (page: SegmentedPage) => [...loaded.values()].filter((other) => other !== page)
    for (const page of added) bodyType.add(page, othersThan(page))
    const page = loaded.get(index) as SegmentedPage
    if (!wanted.has(index - 1)) flow.interrupt()
    const blocks = layOutPage(page, othersThan(page), page.isScan ? bodyTypeOf(page) : bodyType)
    yield { ...page, blocks: flow.addPage(blocks, index) }
  }
}

async function loadPage(
  document: PDFDocumentProxy,
  index: number,
  isWanted: boolean,
  recognition?: Recognition,
): Promise<SegmentedPage> {
  const source = await document.getPage(index + 1)
  let page = await readPageContent(source)
  if (isWanted && recognition && (recognition.everyPage || needsRecognition(page))) {
    const frame = needsRecognition(page) ? frameOf(source, source.rotate) : page.frame
    const picture = await drawPage(document, { index, frame }, RECOGNITION_SCALE)
    const lines = await recognition.recognize(() => picture.canvas.encode('png'), index)
    const glyphs = glyphsOfRecognizedLines(lines, picture.scale)
    page = { ...page, frame, glyphs, ...readInk(picture, glyphs), isScan: true }
  } else if (isWanted && page.isScan) {
    page = { ...page, ...readInk(await drawPage(document, page, INK_SCALE), page.glyphs) }
  }
  if (isWanted) await addLinks(source, page.frame.matrix, page.glyphs)
  return { ...page, segments: findSegments(page.glyphs.filter(({ direction }) => direction === 'upright')) }
}

function bodyTypeOf(page: SegmentedPage): BodyType {
  const counter = new BodyTypeCounter()
  counter.add(page)
  return counter
}
