// The worker thread of the PDF engine. Loading the engine, and some of its work, would block the host for a third of a
// second.
import { fileURLToPath, pathToFileURL } from 'node:url'
import { parentPort } from 'node:worker_threads'
import { getDocument, type PDFDocumentProxy, VerbosityLevel } from 'pdfjs-host/legacy/build/pdf.mjs'
import { checkPageCount } from '../../../base/pdf/page-count'
import { joinHyphenatedWords } from './hyphenated-words'
import type { PdfContent } from './pdf-engine'
import { joinTextItems } from './pdf-page-text'

const engineFolder = fileURLToPath(new URL('.', import.meta.resolve('pdfjs-host/package.json')))

parentPort?.on('message', async ({ id, path, withText }: { id: number; path: string; withText: boolean }) => {
  try {
    parentPort?.postMessage({ id, result: await readPdf(path, withText) })
  } catch (error) {
    // Structured cloning would drop the names of the engine's own errors.
    const { name, message } = error as Error
    parentPort?.postMessage({ id, error: { name, message } })
  }
})

async function readPdf(path: string, withText: boolean): Promise<PdfContent> {
  const task = getDocument({
    url: pathToFileURL(path).href,
    // The engine reads only the parts that it needs, instead of the whole file into memory.
    disableAutoFetch: true,
    disableStream: true,
    rangeChunkSize: 1024 * 1024, // The engine parses an object again for each chunk over which it extends.
    // Without these, texts in many Chinese and Japanese documents are lost.
    cMapUrl: `${engineFolder}cmaps/`,
    standardFontDataUrl: `${engineFolder}standard_fonts/`,
    verbosity: VerbosityLevel.ERRORS,
  })
  try {
    const document = await task.promise
    checkPageCount(document.numPages)
    const { info, metadata } = await document.getMetadata()
    return {
      pagesCount: document.numPages,
      info: { ...info },
      metadata: metadata ? Object.fromEntries(metadata) : null,
      pages: withText ? await readPages(document) : [],
    }
  } finally {
    await task.destroy()
  }
}

async function readPages(document: PDFDocumentProxy) {
  const pages: string[] = []
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number)
    const { items } = await page.getTextContent({ disableNormalization: true })
    pages.push(joinTextItems(items.filter((item) => 'str' in item)))
    page.cleanup()
  }
  return joinHyphenatedWords(pages)
}
