import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { PageChar, PageData, PageOverlay, PageReference } from '../../base/pdf/types'
import type {
  OutlineItem,
  PageAnnotation,
  TextSearchRequest,
  ViewerDocument,
} from '../../base/pdf/viewer-page'
import { markLinks, readLinks, readOverlays } from './overlays'
import { withTextLinks } from './text-overlays'
import { unpack } from './worker/packed'
import type { TextLinks } from './worker/text-links'
import type { textRequests } from './worker/text-requests'

type EngineOutline = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>

/** Returns the engine's document with additional methods for the reader. */
export const extendDocument = (document: PDFDocumentProxy, needsPassword: boolean): ViewerDocument =>
  Object.assign(document, {
    needsPassword,
    getPageData: ({ pageIndex }: PageRequest) => readPage(document, pageIndex),
    getAllLinks: ({ pageIndex }: PageRequest) => readAllLinks(document, pageIndex),
    findText: (request: TextSearchRequest) => askWorker(document, 'FindText', request),
    getPageAnnotations: (page: PageRequest) => askWorker(document, 'GetPageAnnotations', page),
    // No page is processed beforehand, because the characters of all pages would take hundreds of megabytes.
    getProcessedData: async () => ({ pages: {} }),
    getPageLabels2: async () => (await document.getPageLabels()) ?? [],
    getOutline2: async () => toItems(await document.getOutline()),
  }) as unknown as ViewerDocument

async function readPage(document: PDFDocumentProxy, pageIndex: number): Promise<PageData> {
  const [page, characters] = await Promise.all([
    document.getPage(pageIndex + 1),
    askWorker(document, 'GetPageCharacters', { pageIndex }),
  ])
  const overlays = await readOverlays(document, page)
  let chars: PageChar[] | undefined
  return {
    /**
     * The records are created when they are first read. A page has thousands of them, and most pages are only looked
     * at.
     */
    get chars() {
      if (!chars) {
        chars = unpack(characters, pageIndex)
        markLinks(chars, overlays)
      }
      return chars
    },
    overlays,
    viewBox: page.view as PageData['viewBox'],
  }
}

async function readAllLinks(document: PDFDocumentProxy, pageIndex: number): Promise<PageOverlay[]> {
  const own = await readLinks(document, await document.getPage(pageIndex + 1))
  const ownLinks = own.map(({ rects, overlay }) => ({
    rects,
    target: overlay?.type === 'internal-link' ? overlay.destinationPosition : undefined,
  }))
  const textLinks = await askWorker(document, 'GetTextLinks', { pageIndex, ownLinks })
  const overlays = own.map(({ overlay }) => overlay)
  return withTextLinks(overlays, textLinks, await readReferences(document, textLinks), pageIndex)
}

/** Returns the entries to which the text refers, with the links in them. */
async function readReferences(document: PDFDocumentProxy, { entries }: TextLinks): Promise<PageReference[]> {
  const references = entries.map(({ text, position, characters }) => ({
    text,
    position,
    chars: unpack(characters, position.pageIndex),
  }))
  for (const pageIndex of new Set(references.map(({ position }) => position.pageIndex))) {
    const chars = references.flatMap((reference) =>
      // Coordinates on the next page would be taken for coordinates on this one.
      reference.position.pageIndex === pageIndex && !reference.position.nextPageRects ? reference.chars : [],
    )
    markLinks(chars, await readOverlays(document, await document.getPage(pageIndex + 1)))
  }
  return references
}

interface PageRequest {
  pageIndex: number
}

type WorkerRequests = typeof textRequests & {
  GetPageAnnotations(document: unknown, page: PageRequest): Promise<PageAnnotation[]>
}
type Question<Name extends keyof WorkerRequests> = Parameters<WorkerRequests[Name]>[1]
type Answer<Name extends keyof WorkerRequests> = ReturnType<WorkerRequests[Name]>

interface Transported {
  _transport: {
    messageHandler: {
      send(name: 'HideOwnAnnotations', areHidden: boolean): void
      sendWithPromise<Name extends keyof WorkerRequests>(name: Name, question: Question<Name>): Answer<Name>
    }
  }
}

/** Must be called before any page is requested. */
export const hideOwnAnnotations = (document: PDFDocumentProxy, areHidden: boolean) =>
  (document as unknown as Transported)._transport.messageHandler.send('HideOwnAnnotations', areHidden)

/** Sends a request of our own to the engine's worker. The engine has no public method for this. */
const askWorker = <Name extends keyof WorkerRequests>(
  document: PDFDocumentProxy,
  name: Name,
  question: Question<Name>,
) => (document as unknown as Transported)._transport.messageHandler.sendWithPromise(name, question)

const toItems = (outline: EngineOutline): OutlineItem[] =>
  (outline ?? []).map(({ title, items, dest, url }) => ({
    title,
    items: toItems(items),
    ...(dest && { location: { dest } }),
    ...(url && { url }), // The engine returns no address that would start a program.
  }))
