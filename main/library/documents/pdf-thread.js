// Runs the PDF engine in a thread of its own: loading it, and some of its work, would stop the host for a third of a
// second. Node.js starts this file as it is, also from the sources; that is why it is no TypeScript.
import { fileURLToPath, pathToFileURL } from 'node:url'
import { parentPort } from 'node:worker_threads'
import { getDocument, VerbosityLevel } from 'pdfjs-host/legacy/build/pdf.mjs'

const engineFolder = fileURLToPath(new URL('.', import.meta.resolve('pdfjs-host/package.json')))

parentPort.on('message', async ({ id, path, withText }) => {
  try {
    parentPort.postMessage({ id, result: await readPdf(path, withText) })
  } catch (error) {
    // Names of errors that are not the language's own get lost on the way.
    parentPort.postMessage({ id, error: { name: error.name, message: error.message } })
  }
})

/** See `PdfContent`. */
async function readPdf(path, withText) {
  const task = getDocument({
    url: pathToFileURL(path).href,
    // Reads only what is asked for, instead of the whole file into memory.
    disableAutoFetch: true,
    disableStream: true,
    cMapUrl: `${engineFolder}cmaps/`, // without them, texts in many Chinese and Japanese documents are lost
    standardFontDataUrl: `${engineFolder}standard_fonts/`,
    verbosity: VerbosityLevel.ERRORS,
  })
  try {
    const document = await task.promise
    const { info, metadata } = await document.getMetadata()
    return {
      pagesCount: document.numPages,
      info,
      metadata: metadata ? Object.fromEntries(metadata) : null,
      pages: withText ? await readPages(document) : [],
    }
  } finally {
    await task.destroy()
  }
}

async function readPages(document) {
  const pages = []
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number)
    const { items } = await page.getTextContent()
    pages.push(items.map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str)).join(''))
    page.cleanup()
  }
  return pages
}
