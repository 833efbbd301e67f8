// Reads the operations of a PDF content stream. Its bytes are the characters of a Latin-1 text.
import { decodePDFRawStream, PDFArray, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib'

export interface Operation {
  /** An inline image is the one operation "BI". */
  operator: string
  /** Operands as written in the stream. The brackets of arrays are operands of their own. */
  operands: string[]
  start: number
  end: number
}

const TOKEN = /%[^\r\n]*|<<|>>|<[^>]*>|[([\]]|\/[^\0\t\n\f\r ()<>[\]{}/%]*|[^\0\t\n\f\r ()<>[\]{}/%]+/g
const OPERATOR = /^(?!true$|false$|null$)[A-Za-z'"]/
/** The data of an image may hold "EI" by chance, but hardly with text behind it. */
const INLINE_IMAGE_END = /\sEI(?=\s[\s\x20-\x7e]{0,10}$|\s[\s\x20-\x7e]{10}|$)/g

/** Takes a stream or an array of streams. */
export function decodeContent(contents: PDFObject | undefined): string {
  if (contents instanceof PDFArray) {
    return Array.from({ length: contents.size() }, (_, at) => decodeContent(contents.lookup(at))).join('\n')
  }
  return contents instanceof PDFRawStream
    ? Buffer.from(decodePDFRawStream(contents).decode()).toString('latin1')
    : ''
}

export function* readOperations(content: string): Generator<Operation> {
  const tokens = new RegExp(TOKEN)
  let operands: string[] = []
  let start = 0
  for (let match = tokens.exec(content); match; match = tokens.exec(content)) {
    const [token] = match
    if (token.startsWith('%')) continue
    if (!operands.length) start = match.index
    if (token === '(') tokens.lastIndex = endOfString(content, tokens.lastIndex)
    if (token === 'BI') tokens.lastIndex = endOfInlineImage(content, tokens.lastIndex)
    if (OPERATOR.test(token)) {
      yield { operator: token, operands, start, end: tokens.lastIndex }
      operands = []
    } else {
      operands.push(token === '(' ? content.slice(match.index, tokens.lastIndex) : token)
    }
  }
}

/** Returns how many bytes a string operand holds; 0 for any other operand. */
export function byteCountOf(operand: string): number {
  const inner = operand.slice(1, -1)
  if (operand.startsWith('<')) return Math.ceil(inner.replace(/\s/g, '').length / 2)
  if (!operand.startsWith('(')) return 0
  return inner.replace(/\\(?:(\r\n?|\n)|[0-7]{1,3}|.)/gs, (_, lineBreak) => (lineBreak ? '' : '.')).length
}

/** Numbers in a PDF have no exponent. */
export const writeNumbers = (numbers: readonly number[]) =>
  numbers.map((number) => Number(number.toFixed(5))).join(' ')

function endOfString(content: string, from: number): number {
  let at = from
  for (let depth = 1; depth > 0 && at < content.length; at++) {
    if (content[at] === '\\') at++
    else if (content[at] === '(') depth++
    else if (content[at] === ')') depth--
  }
  return at
}

function endOfInlineImage(content: string, from: number): number {
  INLINE_IMAGE_END.lastIndex = from
  return INLINE_IMAGE_END.test(content) ? INLINE_IMAGE_END.lastIndex : content.length
}
