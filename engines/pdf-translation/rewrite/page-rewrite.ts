// The content of one translated page: the source without its old text, then the new text.
import { type PDFDict, type PDFDocument, PDFName, type PDFObject, type PDFRef } from '@cantoo/pdf-lib'
import { inverseTransform } from '../../../base/pdf/geometry'
import { type Box, boxAround, grow, heightOf, transformBox, widthOf } from '../../common/pages/box'
import { glyphsOf } from '../../common/pages/layout/roles'
import type { AnalyzedPage, Block, DrawnGlyph, Frame, Glyph } from '../../common/pages/model'
import { writeNumbers } from './content-stream'
import { type Cut, holdsRule, makeCut } from './cuts'
import type { PageContents } from './documents'
import { type LinkMover, linkOfLine, type PlacedLink } from './links'
import { addResource } from './resources'
import { type RemovedGlyph, TextRemover } from './text-remover'

export interface Cover extends Box {
  color: string
}

export class PageRewrite {
  readonly index: number
  readonly frame: Frame
  /** Boxes to paint over old text that can't be removed from the content, as in a scan. */
  readonly covers: Cover[]
  /** The formulas and listings that were taken out to be drawn again. */
  readonly insets: ReadonlySet<Block>
  readonly #resources: PDFDict
  readonly #keptContent: PDFRef
  readonly #rules: Box[]
  /** Weak, so that the page's glyphs are freed once its analysis is. */
  readonly #removed: WeakMap<DrawnGlyph, RemovedGlyph>
  readonly #annotations: PDFObject[]

  /** Takes the text of `blocks` and `insets` out of a copy of the page's content. */
  constructor(
    private readonly source: { document: PDFDocument; links: LinkMover },
    page: AnalyzedPage,
    blocks: readonly Block[],
    insets: readonly Block[],
  ) {
    const { document, links } = source
    const { context } = document
    const { node } = document.getPage(page.index)
    this.index = page.index
    this.frame = page.frame
    this.#resources = node.Resources() ?? context.obj({})
    if (!node.Resources()) node.set(PDFName.of('Resources'), this.#resources)
    const remove = (moved: readonly Block[]) => {
      const rules = page.isScan ? [] : rulesWithin(page, blocks, moved)
      const remover = new TextRemover(context, {
        runs: page.runs,
        glyphs: new Set([...blocks, ...moved].flatMap(glyphsOf).flatMap(({ source }) => source ?? [])),
        rules: rules.map((rule) => transformBox(rule, inverseTransform(page.frame.matrix))),
      })
      const content = remover.rewritePage(node.Contents(), this.#resources)
      return { rules, remover, content }
    }
    const all = remove(insets)
    const canBeDrawn = ({ source }: Glyph) => Boolean(source && all.remover.removed.get(source)?.font)
    const whole = insets.filter((inset) => glyphsOf(inset).every(canBeDrawn))
    const { rules, remover, content } = whole.length < insets.length ? remove(whole) : all
    this.insets = new Set(whole)
    this.#rules = rules
    this.#annotations = links.takeFrom(page, [...blocks, ...whole.filter(linkOfLine)])
    this.#keptContent = this.#addStream(`q\n${content}\nQ`)
    this.#removed = remover.removed
    const isStillThere = ({ source }: Glyph) => page.isScan || !source || !remover.removed.has(source)
    this.covers = blocks
      .filter((block) => glyphsOf(block).some(isStillThere))
      .map((block) => ({ ...grow(block, block.size * 0.25), color: page.paperColor ?? '#ffffff' }))
  }

  cutOut(glyphs: readonly Glyph[], baseline: number): Cut | undefined {
    return makeCut(glyphs, baseline, { frame: this.frame, rules: this.#rules, removed: this.#removed })
  }

  addLinks(links: readonly PlacedLink[]) {
    this.#annotations.push(...this.source.links.place(this.frame, links))
  }

  /** `layer` is a form in the coordinates of the frame. */
  finish(layer: PDFRef): PageContents {
    const name = addResource(this.#resources, 'XObject', layer)
    const toUserSpace = writeNumbers(inverseTransform(this.frame.matrix))
    const streams = [this.#keptContent, this.#addStream(`\nq ${toUserSpace} cm ${name} Do Q`)]
    return { streams, annotations: this.#annotations }
  }

  #addStream(content: string): PDFRef {
    const { context } = this.source.document
    return context.register(context.flateStream(Buffer.from(content, 'latin1')))
  }
}

/** Returns the underlines and the bars of formulas, which are removed with the old text. */
function rulesWithin({ shapes }: AnalyzedPage, blocks: readonly Block[], insets: readonly Block[]): Box[] {
  const lines = [...blocks.flatMap((block) => block.lines), ...insets]
  return shapes
    .filter((shape) => shape.kind === 'rule' && widthOf(shape) > heightOf(shape))
    .filter((rule) => lines.some((line) => holdsRule(line, rule)))
    .map((rule) => boxAround([rule]))
}
