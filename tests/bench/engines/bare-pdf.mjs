// Reads and draws every page of a PDF at twice its size, and prints the text in the order of the file.
import { readFileSync } from 'node:fs'
import { getDocument } from 'pdfjs-host/legacy/build/pdf.mjs'

const document = await getDocument({ data: new Uint8Array(readFileSync(process.argv[2])), verbosity: 0 })
  .promise
for (let number = 1; number <= document.numPages; number++) {
  const page = await document.getPage(number)
  const { items } = await page.getTextContent()
  console.log(
    items
      .map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str))
      .join('')
      .replaceAll('-\n', ''),
  )
  const viewport = page.getViewport({ scale: 2 })
  const { canvas } = document.canvasFactory.create(viewport.width, viewport.height)
  await page.render({ canvas, viewport }).promise
  canvas.data() // The canvas draws only when its pixels are asked for.
}
