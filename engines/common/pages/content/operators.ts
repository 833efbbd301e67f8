// Follows the operator list of pdf.js and records where text and shapes are drawn, in user space.
import { mapValues } from 'es-toolkit/map'
import { AnnotationMode, OPS, type PDFPageProxy } from 'pdfjs-host/legacy/build/pdf.mjs'
import { transform } from '../../../../base/pdf/geometry'
import type { Matrix } from '../../../../base/pdf/types'
import { type Box, heightOf, intersect, toBox, transformBox, widthOf } from '../box'
import type { Shape, TextRun } from '../model'
import { fillsItsBox, straightParts } from './paths'
import { inkOf, isSignFont, signOf } from './signs'

export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0]
export const UNIT_SQUARE: Box = { left: 0, top: 0, right: 1, bottom: 1 }
const MAX_RULE_THICKNESS_PT = 2.5
const MAX_BULLET_PT = 7

const WHITE = '#ffffff'
/** What pdf.js makes of pure black ink (CMYK). Other viewers show it as black, and would show this colour as grey. */
const INK_BLACK = '#2c2e35'
const INVISIBLE_TEXT_MODE = 3
/**
 * Fonts of icons, and of the slanted lines in LaTeX's diagrams. Their codes are those of unrelated letters. Case matters:
 * "RubiconSans" is a font for text.
 */
const DRAWING_FONT = /[Ff]ont.?[Aa]wesome|[Ii]cons|ICONS|\b(?:LINEW?|linew?)10$/
/** A private character, which is left out of the text. */
export const DRAWING = '\ue000'
/** Web pages give icons the codes of the signs that they show: ticks, crosses, stars, arrows, currencies. */
const SIGN = /^[\p{Sc}+×–←-⯿]$/u
const FILLS = [OPS.fill, OPS.eoFill]

interface EngineFont {
  name?: string
  fontMatrix?: number[]
  vertical?: boolean
}

interface EngineGlyph {
  unicode: string
  /** The character under which pdf.js stores the outline of the glyph. */
  fontChar: string
  originalCharCode: number
  width: number
  isSpace: boolean
  vmetric?: number[]
}

export type SignFonts = ReadonlyMap<string, ReadonlyMap<string, string>>

interface Operators {
  runs: TextRun[]
  shapes: Shape[]
  /** Fonts whose glyphs show other signs than their characters, by id, with the sign of each character. */
  signFonts: SignFonts
}

export async function readOperators(page: PDFPageProxy): Promise<Operators> {
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE })
  const fontIds = new Set<string>(argsArray.filter((_, at) => fnArray[at] === OPS.setFont).map(([id]) => id))
  const fonts = new Map<string, EngineFont>()
  for (const id of fontIds) fonts.set(id, await new Promise((resolve) => page.commonObjs.get(id, resolve)))
  const reader = new OperatorReader(toBox(page.view), fonts)
  for (const [at, operator] of fnArray.entries()) reader.follow(operator, argsArray[at] ?? [])
  const signFonts = new Map<string, ReadonlyMap<string, string>>()
  for (const [id, characters] of reader.characters) {
    const outlines = mapValues(characters, (fontChar) => outlineOf(page, id, fontChar))
    if (DRAWING_FONT.test(fonts.get(id)?.name ?? ''))
      signFonts.set(
        id,
        mapValues(characters, (_, text) => (SIGN.test(text) ? text : DRAWING)),
      )
    else if (isSignFont(mapValues(outlines, (outline) => outline && inkOf(outline))))
      signFonts.set(
        id,
        mapValues(outlines, (outline, text) => (outline ? signOf(text, outline) : text)),
      )
  }
  return { runs: reader.runs, shapes: reader.shapes, signFonts }
}

/** By the store of a document's fonts. pdf.js deletes an outline once it has drawn the glyph, which later pages show too. */
const knownOutlines = new WeakMap<object, Map<string, Float32Array>>()

/** Returns undefined for fonts that aren't embedded in the file, since pdf.js has no outlines of them. */
function outlineOf({ commonObjs }: PDFPageProxy, fontId: string, fontChar: string): Float32Array | undefined {
  const id = `${fontId}_path_${fontChar}`
  const known = knownOutlines.get(commonObjs) ?? new Map<string, Float32Array>()
  knownOutlines.set(commonObjs, known)
  if (commonObjs.has(id)) known.set(id, commonObjs.get(id).path)
  return known.get(id)
}

/**
 * Some programs give codes of their own to tabs, and draw them with the box that stands for missing characters. In old fonts
 * of LaTeX, the usual code of a tab is that of a Greek letter.
 */
const isRenamedBlank = ({ unicode, originalCharCode }: EngineGlyph) =>
  /^\s$/.test(unicode) && unicode.charCodeAt(0) !== originalCharCode

const initialState = (clip: Box) => ({
  matrix: IDENTITY,
  clip,
  form: undefined as Box | undefined,
  fill: '#000000',
  fontId: '',
  fontSize: 0,
  charSpacing: 0,
  wordSpacing: 0,
  horizontalScale: 1,
  leading: 0,
  rise: 0,
  textMode: 0,
})

class OperatorReader {
  readonly runs: TextRun[] = []
  readonly shapes: Shape[] = []
  /** By font id: the `fontChar` of each character that the page shows in that font. */
  readonly characters = new Map<string, Map<string, string>>()
  #state: ReturnType<typeof initialState>
  readonly #saved: ReturnType<typeof initialState>[] = []
  #lineMatrix = IDENTITY
  /** How far the pen has moved since the line began. */
  #pen = 0
  #clipsNextPath = false

  constructor(
    view: Box,
    private readonly fonts: ReadonlyMap<string, EngineFont>,
  ) {
    this.#state = initialState(view)
  }

  follow(operator: number, args: unknown[]) {
    const state = this.#state
    const [first = 0, second = 0] = args as number[]
    switch (operator) {
      case OPS.save:
        return this.#saved.push({ ...state })
      case OPS.restore:
      case OPS.paintFormXObjectEnd:
      case OPS.endGroup:
        return this.#restore()
      case OPS.transform:
        return this.#set({ matrix: transform(state.matrix, args as Matrix) })
      case OPS.paintFormXObjectBegin:
        return this.#beginForm(args[0] as Matrix | null, args[1] as number[] | null)
      case OPS.beginGroup:
        return this.#beginGroup(args[0] as { matrix?: Matrix; bbox?: number[] })
      case OPS.clip:
      case OPS.eoClip:
        this.#clipsNextPath = true
        return
      case OPS.constructPath:
        return this.#addPath(first, (args[1] as [Float32Array | null])[0], args[2] as number[] | null)
      case OPS.paintImageXObject:
      case OPS.paintInlineImageXObject:
      case OPS.paintImageMaskXObject:
      case OPS.paintSolidColorImageMask:
        return this.#addShape('picture', transformBox(UNIT_SQUARE, state.matrix))
      case OPS.shadingFill:
        // A small one is a bullet. Larger ones are shadows and backgrounds.
        return widthOf(state.clip) < MAX_BULLET_PT && this.#addShape('panel', state.clip)
      case OPS.setFillRGBColor:
        return this.#set({ fill: args[0] === INK_BLACK ? '#000000' : String(args[0]) })
      case OPS.setFillColorN:
        return this.#set({ fill: '#000000' }) // A pattern has no single colour.
      case OPS.setFont:
        return this.#set({ fontId: String(args[0]), fontSize: second })
      case OPS.setCharSpacing:
        return this.#set({ charSpacing: first })
      case OPS.setWordSpacing:
        return this.#set({ wordSpacing: first })
      case OPS.setHScale:
        return this.#set({ horizontalScale: first / 100 })
      case OPS.setLeading:
        return this.#set({ leading: first })
      case OPS.setTextRise:
        return this.#set({ rise: first })
      case OPS.setTextRenderingMode:
        return this.#set({ textMode: first })
      case OPS.beginText:
        return this.#beginLine(IDENTITY)
      case OPS.setTextMatrix:
        return this.#beginLine([...(args[0] as Matrix)])
      case OPS.setLeadingMoveText:
        state.leading = -second
        return this.#moveLine(first, second)
      case OPS.moveText:
        return this.#moveLine(first, second)
      case OPS.nextLine:
        return this.#moveLine(0, -state.leading)
      case OPS.showText:
        return this.#addRun(args[0] as (EngineGlyph | number)[])
    }
  }

  #set(changes: Partial<ReturnType<typeof initialState>>) {
    Object.assign(this.#state, changes)
  }

  #restore() {
    this.#state = this.#saved.pop() ?? this.#state
  }

  #beginForm(matrix: Matrix | null, bounds: number[] | null) {
    const state = this.#state
    this.#saved.push({ ...state })
    state.matrix = transform(state.matrix, matrix ?? IDENTITY)
    if (bounds) state.clip = intersect(state.clip, transformBox(toBox(bounds), state.matrix))
    if (bounds) state.form ??= state.clip
  }

  /** For a form with transparency, only the group has the bounds. The form that follows applies the matrix. */
  #beginGroup({ matrix, bbox }: { matrix?: Matrix; bbox?: number[] }) {
    const outer = this.#state.matrix
    this.#beginForm(matrix ?? null, bbox ?? null)
    this.#state.matrix = outer
  }

  #addPath(paint: number, steps: Float32Array | null, bounds: number[] | null) {
    const state = this.#state
    const clips = this.#clipsNextPath
    this.#clipsNextPath = false
    if (!steps || !bounds) return
    const box = transformBox(toBox(bounds), state.matrix)
    const isUnseen = paint === OPS.endPath || (FILLS.includes(paint) && state.fill === WHITE)
    const parts = isUnseen ? [] : straightParts(steps)
    for (const part of parts ?? []) this.#addShape('panel', transformBox(part, state.matrix))
    if (!parts) this.#addShape(fillsItsBox(steps) ? 'panel' : 'drawing', box)
    if (clips) state.clip = intersect(state.clip, box)
  }

  #addShape(kind: Shape['kind'], drawn: Box) {
    const box = intersect(drawn, this.#state.clip)
    const thickness = Math.min(widthOf(box), heightOf(box))
    if (!(thickness >= 0)) return
    const isRule = thickness <= MAX_RULE_THICKNESS_PT && kind !== 'drawing'
    this.shapes.push({ ...box, kind: isRule ? 'rule' : kind, form: this.#state.form })
  }

  #moveLine(x: number, y: number) {
    this.#beginLine(transform(this.#lineMatrix, [1, 0, 0, 1, x, y]))
  }

  #beginLine(matrix: Matrix) {
    this.#lineMatrix = matrix
    this.#pen = 0
  }

  #addRun(items: (EngineGlyph | number)[]) {
    const { fontId, fontSize, charSpacing, wordSpacing, horizontalScale, rise, ...state } = this.#state
    const font = this.fonts.get(fontId) ?? {}
    const line = transform(state.matrix, this.#lineMatrix)
    const isVertical = Boolean(font.vertical)
    const run: TextRun = {
      origin: [line[4], line[5]],
      parts: [],
      fontId,
      fontName: font.name ?? '',
      isVertical,
      clip: state.clip,
      color: state.fill,
      isInvisible: state.textMode % 4 === INVISIBLE_TEXT_MODE,
    }
    this.runs.push(run)
    if (!fontSize) return
    const unit = font.fontMatrix?.[0] ?? 0.001
    const characters = this.characters.get(fontId) ?? new Map<string, string>()
    this.characters.set(fontId, characters)
    for (const item of items) {
      if (typeof item === 'number') {
        run.parts.push(item)
        this.#pen -= (item * fontSize) / 1000
        continue
      }
      if (!item.isSpace && !isRenamedBlank(item)) characters.set(item.unicode, item.fontChar)
      const width = (isVertical ? (item.vmetric?.[0] ?? -1000) : item.width) * unit
      const [x, y] = isVertical ? [0, this.#pen] : [this.#pen * horizontalScale, rise]
      const step = width * fontSize + charSpacing + (item.isSpace ? wordSpacing : 0)
      run.parts.push({
        text: item.unicode,
        code: item.originalCharCode,
        matrix: transform(line, [fontSize * horizontalScale, 0, 0, fontSize, x, y]),
        width,
        advance: (step * 1000) / fontSize,
        run,
      })
      this.#pen += step
    }
  }
}
