import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { PageData } from '../../ui/reader/core/types'
import type { OutlineItem, ViewerDocument } from '../../ui/reader/core/viewer-page'
import { readOverlays } from './overlays'
import { type PackedCharacters, toPageText, unpack } from './worker/packed'

type EngineOutline = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>

/** The engine's document with what the reader asks of it besides. */
export const extendDocument = (document: PDFDocumentProxy): ViewerDocument =>
  Object.assign(document, {
    getPageData: ({ pageIndex }: { pageIndex: number }) => readPage(document, pageIndex),
    getPageText: async ({ pageIndex }: { pageIndex: number }) =>
      toPageText(await readCharacters(document, pageIndex)),
    // Nothing is known of all pages beforehand: their characters would fill hundreds of megabytes.
    getProcessedData: async () => ({ pages: {} }),
    getPageLabels2: async () => (await document.getPageLabels()) ?? [],
    getOutline2: async () => toItems(await document.getOutline()),
  }) as unknown as ViewerDocument

async function readPage(document: PDFDocumentProxy, pageIndex: number): Promise<PageData> {
  const [page, characters] = await Promise.all([
    document.getPage(pageIndex + 1),
    readCharacters(document, pageIndex),
  ])
  const chars = unpack(characters, pageIndex)
  return {
    chars,
    overlays: await readOverlays(document, page, chars),
    viewBox: page.view as PageData['viewBox'],
  }
}

/** The worker's answer to a request of our own, for which the engine has no public way. */
const readCharacters = (document: PDFDocumentProxy, pageIndex: number): Promise<PackedCharacters> =>
  (document as unknown as Transported)._transport.messageHandler.sendWithPromise('GetPageCharacters', {
    pageIndex,
  })

interface Transported {
  _transport: {
    messageHandler: {
      sendWithPromise(name: 'GetPageCharacters', question: { pageIndex: number }): Promise<PackedCharacters>
    }
  }
}

const toItems = (outline: EngineOutline): OutlineItem[] =>
  (outline ?? []).map(({ title, items, dest, url }) => ({
    title,
    items: toItems(items),
    ...(dest && { location: { dest } }),
    ...(url && { url }), // the engine gives none that would start a program
  }))
