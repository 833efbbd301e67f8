// The worker thread of `export-docx.ts`, which turns HTML into a Word file.
import { parentPort } from 'node:worker_threads'
import writeDocx from '@turbodocx/html-to-docx'
import { toError } from '../../../base/values'
import { fitTableGrids } from './table-grids'

const OPTIONS = {
  table: { row: { cantSplit: true } },
  footer: true,
  pageNumber: true,
  preprocessing: { skipHTMLMinify: true }, // Minifying would collapse the indentation of code.
}

/** Word processors reject a file with one of these characters. With the flag "u", only unpaired surrogates match. */
const FORBIDDEN_IN_XML = /[^\t\n\r\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu
const NUMERIC_REFERENCE = /&#(x[\da-f]+|\d+);?/gi
/** The library for Word files would download every picture that isn't a data URL. */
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

/**
 * Pictures are replaced last, and their tags are renamed instead of removed, because a removal can join the text around
 * it into a new tag.
 */
function sanitize(html: string): string {
  return html
    .replace(FORBIDDEN_IN_XML, '')
    .replace(NUMERIC_REFERENCE, (reference, digits) =>
      isAllowedInXml(Number(`0${digits}`)) ? reference : '',
    )
    .replace(OUTSIDE_PICTURE, '<wbr')
}

/**
 * Returns the font of the body as the document's default, because text in a Word file inherits nothing from the body.
 */
function defaultFont(html: string) {
  const [, style = ''] = BODY_STYLE.exec(html) ?? []
  const points = /font-size:([\d.]+)pt/.exec(style)?.[1]
  const font = /font-family:([\p{L}\p{N} -]+)/u.exec(style)?.[1] // The library doesn't escape the name.
  const fontSize = Number(points) * HALF_POINTS_PER_POINT
  return { ...(font && { font }), ...(fontSize && { fontSize, complexScriptFontSize: fontSize }) }
}

const isAllowedInXml = (code: number) =>
  code <= 0x10ffff && String.fromCodePoint(code).search(FORBIDDEN_IN_XML) < 0
