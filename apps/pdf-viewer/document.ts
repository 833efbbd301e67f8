import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { PageData } from '../../ui/reader/core/types'
import type { OutlineItem, ViewerDocument } from '../../ui/reader/core/viewer-page'
import { readOverlays } from './overlays'
import { type PackedCharacters, unpack } from './worker/packed'

type EngineOutline = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>

/** The engine's document with what the reader asks of it besides. */
export const extendDocument = (document: PDFDocumentProxy): ViewerDocument =>
  Object.assign(document, {
    getPageData: ({ pageIndex }: { pageIndex: number }) => readPage(document, pageIndex),
    // Nothing is known of all pages beforehand: their characters would fill hundreds of megabytes.
    getProcessedData: async () => ({ pages: {} }),
    getPageLabels2: async () => (await document.getPageLabels()) ?? [],
    getOutline2: async () => toItems(await document.getOutline()),
  }) as unknown as ViewerDocument

async function readPage(document: PDFDocumentProxy, pageIndex: number): Promise<PageData> {
  const [page, characters] = await Promise.all([
    document.getPage(pageIndex + 1),
    askWorker(document, 'GetPageCharacters', { pageIndex }) as Promise<PackedCharacters>,
  ])
  const chars = unpack(characters, pageIndex)
  return {
    chars,
    overlays: await readOverlays(document, page, chars),
    viewBox: page.view as PageData['viewBox'],
  }
}

/** Its message handler is the only way to a request of our own. */
const askWorker = (document: PDFDocumentProxy, name: string, question: object): Promise<unknown> =>
  (
    document as unknown as {
      _transport: { messageHandler: { sendWithPromise(name: string, data: object): Promise<unknown> } }
    }
  )._transport.messageHandler.sendWithPromise(name, question)

const toItems = (outline: EngineOutline): OutlineItem[] =>
  (outline ?? []).map(({ title, items, dest, url }) => ({
    title,
    items: toItems(items),
    ...(dest && { location: { dest } }),
    ...(url && { url }), // the engine gives none that would start a program
  }))
