// The PDF engine. Its viewer expects the library as a global, which the library sets when it is loaded: the order counts.
import { GlobalWorkerOptions } from 'pdfjs-dist'

const file = (path: string) => new URL(path, location.href).href

GlobalWorkerOptions.workerSrc = file('../engine/worker.js')
// Draws pages beside the main thread, which then scrolls without a stall.
GlobalWorkerOptions.rendererSrc = file('../engine/renderer.js')

/** Where the engine finds what only some documents need. */
export const engineFiles = {
  cMapUrl: file('../engine/cmaps/'),
  iccUrl: file('../engine/iccs/'),
  standardFontDataUrl: file('../engine/standard_fonts/'),
  wasmUrl: file('../engine/wasm/'),
  useWorkerFetch: true, // by itself the engine trusts only web addresses
}

export * from 'pdfjs-dist'
export * from 'pdfjs-dist/web/pdf_viewer.mjs'
