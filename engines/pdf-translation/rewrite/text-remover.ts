// Removes glyphs and rules from a page's content, also inside its forms. The rest of the content stays as it is.
import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
} from '@cantoo/pdf-lib'
import { applyTransform, transform } from '../../../base/pdf/geometry'
import type { Matrix, Point } from '../../../base/pdf/types'
import { type Box, boxAround, contains, grow, toBox, transformBox } from '../../common/pages/box'
import { IDENTITY, UNIT_SQUARE } from '../../common/pages/content/operators'
import type { DrawnGlyph, TextRun } from '../../common/pages/model'
import { byteCountOf, decodeContent, type Operation, readOperations, writeNumbers } from './content-stream'
import { addResource, findResource } from './resources'

export interface Unwanted {
  /** All runs of the page, in the order in which it draws them. */
  runs: readonly TextRun[]
  glyphs: ReadonlySet<DrawnGlyph>
  /** In user space. */
  rules: readonly Box[]
}

/** The font and code with which a removed glyph can be drawn again. */
export interface RemovedGlyph {
  font: PDFObject | undefined
  hexCode: string
}

interface GraphicsState {
  matrix: Matrix
  leading: number
  font?: PDFObject
}

const MAX_FORM_DEPTH = 12
const POSITION_TOLERANCE_PT = 0.25
const SHOWS_TEXT = ['Tj', 'TJ', "'", '"']
const PAINTS_PATH = ['S', 's', 'f', 'F', 'f*', 'B', 'B*', 'b', 'b*', 'n']

/**
 * pdf.js knows the glyphs and their widths, but not where the stream has them. So each text operator is paired with
 * the next run that begins its line at the same point.
 */
export class TextRemover {
  readonly removed = new WeakMap<DrawnGlyph, RemovedGlyph>()
  #nextRun = 0

  constructor(
    private readonly context: PDFContext,
    private readonly unwanted: Unwanted,
  ) {}

  /** Returns the new content. It restores every graphics state that it saves, so that more can be drawn after it. */
  rewritePage(contents: PDFObject | undefined, resources: PDFDict): string {
    return this.#rewrite(decodeContent(contents), resources, { matrix: IDENTITY, leading: 0 }, 0)
  }

  #rewrite(content: string, resources: PDFDict, inherited: GraphicsState, depth: number): string {
    let state = { ...inherited }
    const saved: GraphicsState[] = []
    let line = IDENTITY
    let path: Box[] = []
    const moveLine = (x: number, y: number) => transform(line, [1, 0, 0, 1, x, y])

    /** Returns the new text of the operation, or undefined if it stays as it is. */
    const follow = (operation: Operation): string | undefined => {
      const { operator, operands } = operation
      const numbers = operands.map(Number)
      const [x = 0, y = 0, width = 0, height = 0] = numbers
      if (operator === 'q') saved.push({ ...state })
      else if (operator === 'Q' && !saved.length) return ''
      else if (operator === 'Q') state = saved.pop() as GraphicsState
      else if (operator === 'cm') state.matrix = transform(state.matrix, numbers as Matrix)
      else if (operator === 'Tf') state.font = findResource(resources, 'Font', operands[0])
      else if (operator === 'TL') state.leading = x
      else if (operator === 'BT') line = IDENTITY
      else if (operator === 'Tm') line = numbers as Matrix
      else if (operator === 'Td' || operator === 'TD') line = moveLine(x, y)
      else if (['T*', "'", '"'].includes(operator)) line = moveLine(0, -state.leading)
      else if (operator === 're') path.push(transformBox(toBox([x, y, x + width, y + height]), state.matrix))
      else if (['m', 'l', 'c', 'v', 'y'].includes(operator))
        path.push(transformBox(toBox([x, y, x, y]), state.matrix))
      else if (operator === 'BI')
        return this.#isRule(transformBox(UNIT_SQUARE, state.matrix)) ? '' : undefined
      else if (operator === 'Do' && depth < MAX_FORM_DEPTH)
        return this.#rewriteForm(operands[0], resources, state, depth)
      if (operator === 'TD') state.leading = -y
      if (SHOWS_TEXT.includes(operator)) {
        return this.#rewriteText(operation, applyTransform([line[4], line[5]], state.matrix), state.font)
      }
      if (!PAINTS_PATH.includes(operator)) return undefined
      const isRule = path.length > 0 && this.#isRule(boxAround(path))
      path = []
      return isRule ? 'n' : undefined
    }

    let [result, copied] = ['', 0]
    for (const operation of readOperations(content)) {
      const replacement = follow(operation)
      if (replacement === undefined) continue
      result += `${content.slice(copied, operation.start)} ${replacement} `
      copied = operation.end
    }
    return result + content.slice(copied) + '\nQ'.repeat(saved.length)
  }

  #isRule(box: Box): boolean {
    return this.unwanted.rules.some((rule) => contains(grow(rule, POSITION_TOLERANCE_PT), box))
  }

  /** Changes a copy of the form, since other pages may draw it too. */
  #rewriteForm(
    name: string | undefined,
    resources: PDFDict,
    state: GraphicsState,
    depth: number,
  ): string | undefined {
    const form = this.context.lookup(findResource(resources, 'XObject', name))
    if (!(form instanceof PDFRawStream) || form.dict.lookup(PDFName.of('Subtype')) !== PDFName.of('Form'))
      return undefined
    const ownMatrix = form.dict.lookupMaybe(PDFName.of('Matrix'), PDFArray)
    const numbers = IDENTITY.map((value, at) => ownMatrix?.lookupMaybe(at, PDFNumber)?.asNumber() ?? value)
    const ownResources = form.dict.lookupMaybe(PDFName.of('Resources'), PDFDict) ?? resources
    const content = decodeForm(form)
    if (content === undefined) return undefined
    const matrix = transform(state.matrix, numbers as Matrix)
    const rewritten = this.#rewrite(content, ownResources, { ...state, matrix }, depth + 1)
    if (rewritten === content) return undefined
    const copy = this.context.flateStream(Buffer.from(rewritten, 'latin1'))
    for (const [key, value] of form.dict.entries()) {
      if (!['/Filter', '/DecodeParms', '/Length'].includes(key.asString())) copy.dict.set(key, value)
    }
    return `${addResource(resources, 'XObject', this.context.register(copy))} Do`
  }

  /** Replaces each removed glyph by a gap of the same width, so that the glyphs behind it stay in place. */
  #rewriteText(
    { operator, operands }: Operation,
    origin: Point,
    font: PDFObject | undefined,
  ): string | undefined {
    const run = this.#takeRun(origin)
    const glyphs = run?.parts.filter((part) => typeof part !== 'number') ?? []
    if (!run || !glyphs.some((glyph) => this.unwanted.glyphs.has(glyph))) return undefined
    const byteCount = operands.reduce((sum, operand) => sum + byteCountOf(operand), 0)
    const hexCodeOf = ({ code }: DrawnGlyph) => {
      const digits = code.toString(16)
      return digits.padStart(byteCount === glyphs.length * 2 ? 4 : digits.length + (digits.length % 2), '0')
    }
    const parts: (string | number)[] = []
    for (const part of run.parts) {
      const isKept = typeof part !== 'number' && !this.unwanted.glyphs.has(part) && part.text !== ' '
      if (isKept) {
        parts.push(`<${hexCodeOf(part)}>`)
        continue
      }
      if (typeof part !== 'number') this.removed.set(part, { font, hexCode: hexCodeOf(part) })
      const shift = typeof part === 'number' ? part : -part.advance
      parts.push(typeof parts.at(-1) === 'number' ? (parts.pop() as number) + shift : shift)
    }
    const before =
      operator === '"' ? `${operands[0]} Tw ${operands[1]} Tc T* ` : operator === "'" ? 'T* ' : ''
    return `${before}[${parts.map((part) => (typeof part === 'number' ? writeNumbers([part]) : part)).join(' ')}] TJ`
  }

  #takeRun([x, y]: Point): TextRun | undefined {
    const { runs } = this.unwanted
    for (let at = this.#nextRun; at < runs.length; at++) {
      const run = runs[at] as TextRun
      if (Math.hypot(run.origin[0] - x, run.origin[1] - y) < POSITION_TOLERANCE_PT) {
        this.#nextRun = at + 1
        return run
      }
    }
  }
}

/** Returns undefined for a damaged figure, which stays as it is. */
function decodeForm(form: PDFRawStream): string | undefined {
  try {
    return decodeContent(form)
  } catch {
    return undefined
  }
}
