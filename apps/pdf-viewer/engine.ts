// Loads the PDF engine. Its viewer expects the library in a global variable, which the library sets when it is loaded,
// so the order of the two exports matters.
import { GlobalWorkerOptions } from 'pdfjs-dist'

const file = (path: string) => new URL(path, location.href).href

GlobalWorkerOptions.workerSrc = file('../engine/worker.js')
// Pages are drawn in a worker, so that scrolling doesn't stall.
GlobalWorkerOptions.rendererSrc = file('../engine/renderer.js')

/** The addresses of files that only some documents need. */
export const engineFiles = {
  cMapUrl: file('../engine/cmaps/'),
  iccUrl: file('../engine/iccs/'),
  standardFontDataUrl: file('../engine/standard_fonts/'),
  wasmUrl: file('../engine/wasm/'),
  useWorkerFetch: true, // By default, the engine does this only for web addresses.
}

export * from 'pdfjs-dist'
export * from 'pdfjs-dist/web/pdf_viewer.mjs'
