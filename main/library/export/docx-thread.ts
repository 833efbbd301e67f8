// Turns HTML into a Word file for `export-docx.ts`.
import { parentPort } from 'node:worker_threads'
import writeDocx from '@turbodocx/html-to-docx'
import { toError } from '../../../base/values'
import { fitTableGrids } from './table-grids'

const OPTIONS = {
  table: { row: { cantSplit: true } },
  footer: true,
  pageNumber: true,
  preprocessing: { skipHTMLMinify: true }, // It would collapse the indentation of code.
}

/** One of these makes a file that word processors refuse. With the flag "u", only unpaired surrogates match. */
const FORBIDDEN_IN_XML = /[^\t\n\r\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu
const NUMERIC_REFERENCE = /&#(x[\da-f]+|\d+);?/gi
/** The writer downloads every picture that does not bring its data along. */
const OUTSIDE_PICTURE = /<img(?! src="data:image\/(?:png|jpeg|gif);base64,[\w+/=]*")/gi

const BODY_STYLE = /^<body style="([^"]*)">/
const HALF_POINTS_PER_POINT = 2

parentPort?.on('message', async ({ id, html }: { id: number; html: string }) => {
  try {
    const options = { ...OPTIONS, ...defaultFont(html) }
    const docx = await writeDocx(sanitize(html), null, options)
    parentPort?.postMessage({ id, result: await fitTableGrids(docx as Uint8Array) })
  } catch (error) {
    const { name, message } = toError(error)
    parentPort?.postMessage({ id, error: { name, message } })
  }
})

/** Pictures come last, and are renamed rather than cut out: a removal can join two halves into a new tag. */
function sanitize(html: string): string {
  return html
    .replace(FORBIDDEN_IN_XML, '')
    .replace(NUMERIC_REFERENCE, (reference, digits) =>
      isAllowedInXml(Number(`0${digits}`)) ? reference : '',
    )
    .replace(OUTSIDE_PICTURE, '<wbr')
}

/** What text inherits from the body in HTML, it has from the document's defaults in a Word file. */
function defaultFont(html: string) {
  const [, style = ''] = BODY_STYLE.exec(html) ?? []
  const points = /font-size:([\d.]+)pt/.exec(style)?.[1]
  const font = /font-family:([\p{L}\p{N} -]+)/u.exec(style)?.[1] // The writer does not escape it.
  const fontSize = Number(points) * HALF_POINTS_PER_POINT
  return { ...(font && { font }), ...(fontSize && { fontSize, complexScriptFontSize: fontSize }) }
}

const isAllowedInXml = (code: number) =>
  code <= 0x10ffff && String.fromCodePoint(code).search(FORBIDDEN_IN_XML) < 0
