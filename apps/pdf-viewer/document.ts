import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { PageData } from '../../ui/reader/core/types'
import type { OutlineItem, PageAnnotation, PageText, ViewerDocument } from '../../ui/reader/core/viewer-page'
import { readOverlays } from './overlays'
import { type PackedCharacters, unpack } from './worker/packed'

type EngineOutline = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>

/** The engine's document with what the reader asks of it besides. */
export const extendDocument = (document: PDFDocumentProxy): ViewerDocument =>
  Object.assign(document, {
    getPageData: ({ pageIndex }: PageRequest) => readPage(document, pageIndex),
    getPageText: (page: PageRequest) => askWorker(document, 'GetPageText', page),
    getPageAnnotations: (page: PageRequest) => askWorker(document, 'GetPageAnnotations', page),
    // Nothing is known of all pages beforehand: their characters would fill hundreds of megabytes.
    getProcessedData: async () => ({ pages: {} }),
    getPageLabels2: async () => (await document.getPageLabels()) ?? [],
    getOutline2: async () => toItems(await document.getOutline()),
  }) as unknown as ViewerDocument

async function readPage(document: PDFDocumentProxy, pageIndex: number): Promise<PageData> {
  const [page, characters] = await Promise.all([
    document.getPage(pageIndex + 1),
    askWorker(document, 'GetPageCharacters', { pageIndex }),
  ])
  const chars = unpack(characters, pageIndex)
  return {
    chars,
    overlays: await readOverlays(document, page, chars),
    viewBox: page.view as PageData['viewBox'],
  }
}

interface PageRequest {
  pageIndex: number
}

interface WorkerAnswers {
  GetPageCharacters: PackedCharacters
  GetPageText: PageText
  GetPageAnnotations: PageAnnotation[]
}

interface Transported {
  _transport: {
    messageHandler: {
      send(name: 'HideOwnAnnotations'): void
      sendWithPromise<Name extends keyof WorkerAnswers>(
        name: Name,
        question: PageRequest,
      ): Promise<WorkerAnswers[Name]>
    }
  }
}

/** Call it before a page is asked for. */
export const hideOwnAnnotations = (document: PDFDocumentProxy) =>
  (document as unknown as Transported)._transport.messageHandler.send('HideOwnAnnotations')

/** For requests of our own, which the engine has no public way for. */
const askWorker = <Name extends keyof WorkerAnswers>(
  document: PDFDocumentProxy,
  name: Name,
  page: PageRequest,
) => (document as unknown as Transported)._transport.messageHandler.sendWithPromise(name, page)

const toItems = (outline: EngineOutline): OutlineItem[] =>
  (outline ?? []).map(({ title, items, dest, url }) => ({
    title,
    items: toItems(items),
    ...(dest && { location: { dest } }),
    ...(url && { url }), // the engine gives none that would start a program
  }))
