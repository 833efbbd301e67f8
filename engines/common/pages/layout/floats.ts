// Finds the figures and ruled tables of a page by its shapes, and gives them the text that stands in them.
import { groupBy, partition, remove, sumBy, uniq } from 'es-toolkit'
import {
  areaOf,
  areNear,
  type Box,
  boxAround,
  centerX,
  contains,
  extend,
  grow,
  heightOf,
  holdsCenterOf,
  overlapX,
  overlapY,
  widthOf,
} from '../box'
import type { Frame, Segment, Shape } from '../model'
import { isSlide } from './margins'
import { CAPTION, FIGURE_CAPTION, SECTION_NUMBER } from './patterns'
import { isCode, isProse } from './segments'
import { findRuledTables } from './tables'

export interface Float extends Box {
  kind: 'figure' | 'table'
  segments: Segment[]
}

interface Cluster extends Box {
  shapes: Shape[]
}

const MAX_SHAPE_GAP_EM = 0.5
const MIN_FIGURE_SIDE_EM = 2.2
const MAX_LABEL_GAP_EM = 1.1
const MAX_TITLE_GAP_EM = 3
const MAX_CAPTION_DISTANCE_EM = 12
/** The share of a shape's area that running text may cover. With more, the shape is the text's frame or background. */
const MAX_PROSE_COVER = 0.22
const MAX_EDGE_DISTANCE_PT = 1
const MAX_FRAME_THICKNESS_PT = 6
const MIN_FRAME_WIDTH_EM = 10
const MAX_BULLET_GAP_EM = 1.5
/** The share of the page's width or height that only bars and backgrounds take. */
const MIN_BAR_SHARE = 0.9
/** The title is larger than all text below the letterhead. */
const MIN_TITLE_RATIO = 1.1

/**
 * Returns the floats, and the segments that belong to none. A letterhead is left out, with the text in it, except for the
 * title of the document.
 */
export function findFloats(
  page: { index: number; frame: Frame; shapes: readonly Shape[]; segments: readonly Segment[] },
  bodySize: number,
  isLetterhead: (box: Box) => boolean,
): { floats: Float[]; rest: Segment[] } {
  const rest = [...page.segments]
  const text = rest.filter((segment) => isProse(segment) || isCode(segment))
  const captions = rest.filter((segment) => FIGURE_CAPTION.test(segment.text))
  const floats: Float[] = []
  const add = (kind: Float['kind'], box: Box) => {
    const touched = remove(floats, (other) => areNear(other, box, -1))
    const around = boxAround([box, ...touched])
    const inside = remove(rest, (segment) => holdsCenterOf(around, segment) && !CAPTION.test(segment.text))
    const segments = [...touched.flatMap((other) => other.segments), ...inside]
    floats.push({ ...boxAround([around, ...segments]), kind, segments })
  }
  const isFigure = (cluster: Cluster) =>
    Math.min(widthOf(cluster), heightOf(cluster)) > bodySize * MIN_FIGURE_SIDE_EM &&
    !liesBehindText(cluster, text)

  const shapes = page.shapes.filter((shape) => !isBackground(shape, page.frame, text))
  // A picture at the edge of a slide reaches the rules and panels beside it, but isn't part of them.
  const clusters = partition(
    shapes,
    (shape) => shape.kind === 'picture' && isAtEdge(shape, page.frame),
  ).flatMap((group) => clusterShapes(group, bodySize * MAX_SHAPE_GAP_EM))
  const [drawn, straight] = partition(clusters, (cluster) =>
    cluster.shapes.some(({ kind }) => kind === 'picture' || kind === 'drawing'),
  )
  for (const panel of thumbIndexes(page, rest, boxAround(text))) add('figure', panel)
  for (const cluster of drawn.filter(isFigure)) add('figure', withTextOfForms(cluster, rest))
  const isFree = (box: Box) => !floats.some((float) => holdsCenterOf(float, box))
  const isPartOfSlide = (shape: Shape) => isSlide(page) && isAtEdge(shape, page.frame)
  const rules = page.shapes.filter((shape) => shape.kind === 'rule' && isFree(shape) && !isPartOfSlide(shape))
  for (const table of findRuledTables(rules, rest, bodySize)) add('table', table)
  for (const cluster of straight.filter(isFree).filter(isFigure)) {
    // A few shapes without a caption are a frame around some words, or the bars of a formula.
    const hasCaption = captions.some(
      (caption) => caption.top > cluster.bottom && areNear(cluster, caption, bodySize * 2),
    )
    const isDrawn = cluster.shapes.length > 5 && !isFrame(cluster, rest, bodySize)
    if ((isDrawn || hasCaption) && !holdsAny(cluster, text)) add('figure', withTextOfForms(cluster, rest))
  }
  const letterhead = remove(floats, isLetterhead).flatMap(({ segments }) => segments)
  const largestSize = Math.max(...rest.map(({ size }) => size))
  if (page.index === 0) rest.push(...letterhead.filter(({ size }) => size > largestSize * MIN_TITLE_RATIO))
  for (const caption of captions) {
    const whole = figureAbove(caption, floats, rest, bodySize)
    if (whole) add('figure', whole)
  }
  const loose = clusters.filter(isFree)
  for (const float of floats) if (float.kind === 'figure') attachLabels(float, rest, loose, bodySize)
  return { floats, rest }
}

/** Returns the panels between the text and the page's edge that hold only the number or letter of a chapter or an article. */
const thumbIndexes = (
  { shapes, frame }: { shapes: readonly Shape[]; frame: Frame },
  segments: readonly Segment[],
  text: Box,
) =>
  shapes
    .filter((shape) => shape.kind === 'panel' && isAtEdge(shape, frame) && overlapX(shape, text) <= 0)
    .filter((panel) => {
      const inside = segments.filter((segment) => holdsCenterOf(panel, segment))
      return inside.length === 1 && /^[\dA-Z]{1,4}$/.test(inside[0]?.text ?? '')
    })

/** Returns the box of a figure with all text of its forms, which may be large or far from the drawing. */
function withTextOfForms(cluster: Cluster, segments: readonly Segment[]): Box {
  const forms = uniq(cluster.shapes.flatMap(({ form }) => form ?? []))
  const labels = forms.flatMap((form) => {
    const inside = segments.filter((segment) => contains(form, segment) && !CAPTION.test(segment.text))
    return liesBehindText(form, inside.filter(isProse)) ? [] : inside
  })
  return boxAround([cluster, ...labels])
}

function isBackground(shape: Shape, frame: Frame, text: readonly Segment[]): boolean {
  if (shape.kind === 'panel' && !shape.form && reachesMargins(shape, frame)) return true
  // On other pages than slides, long rules may frame the text and its tables.
  const isAcross = isSlide({ frame }) ? reachesMargins(shape, frame) : isAtEdge(shape, frame)
  if (shape.kind === 'rule' && !shape.form && isAcross) return true
  if (shape.kind === 'rule' || areaOf(shape) < 400) return false
  const fillsPage = areaOf(shape) > frame.width * frame.height * 0.85
  if (fillsPage && (shape.kind !== 'picture' || text.length)) return true
  return !shape.form && liesBehindText(shape, text)
}

/** Title bars, side bars, coloured covers and rules across a slide reach into the margins, which figures leave free. */
const reachesMargins = (shape: Box, frame: Frame) =>
  isAtEdge(shape, frame) ||
  widthOf(shape) > frame.width * MIN_BAR_SHARE ||
  heightOf(shape) > frame.height * MIN_BAR_SHARE

const isAtEdge = ({ left, top, right, bottom }: Box, { width, height }: Frame) =>
  Math.min(left, top, width - right, height - bottom) < MAX_EDGE_DISTANCE_PT

/**
 * Tells whether a cluster is the frame of some text: it has nothing but edges, bullets, and what goes from one side to the
 * other, like a title bar. The marks and steps of a chart are as small as bullets, but stand apart from words.
 */
const isFrame = (cluster: Cluster, segments: readonly Segment[], bodySize: number) =>
  widthOf(cluster) > bodySize * MIN_FRAME_WIDTH_EM &&
  cluster.shapes.every(
    (shape) =>
      widthOf(shape) > widthOf(cluster) * 0.95 ||
      shape.right < cluster.left + MAX_FRAME_THICKNESS_PT ||
      shape.left > cluster.right - MAX_FRAME_THICKNESS_PT ||
      (Math.max(widthOf(shape), heightOf(shape)) < bodySize * 0.6 &&
        segments.some((segment) => areNear(segment, shape, bodySize * MAX_BULLET_GAP_EM))),
  )

const holdsAny = (box: Box, segments: readonly Segment[]) => segments.some((one) => holdsCenterOf(box, one))

function liesBehindText(box: Box, text: readonly Segment[]): boolean {
  const inside = text.filter((segment) => holdsCenterOf(box, segment))
  const limit = inside.every(isCode) ? MAX_PROSE_COVER / 3 : MAX_PROSE_COVER
  return sumBy(inside, areaOf) > areaOf(box) * limit
}

function clusterShapes(shapes: readonly Shape[], maxGap: number): Cluster[] {
  const [loose, included] = partition(shapes, ({ form }) => !form)
  const forms = Object.values(groupBy(included, ({ form }) => JSON.stringify(form)))
  // The largest shapes come first, so that thousands of points join the frame of their plot at once.
  loose.sort((a, b) => widthOf(b) + heightOf(b) - widthOf(a) - heightOf(a))
  const clusters: Cluster[] = []
  for (const group of [...forms, ...loose.map((shape) => [shape])]) {
    let cluster: Cluster = { ...boxAround(group), shapes: group }
    for (let at = clusters.length - 1; at >= 0; at--) {
      const other = clusters[at] as Cluster
      if (!areNear(other, cluster, maxGap)) continue
      const hasGrown = !contains(other, cluster)
      extend(other, cluster)
      for (const shape of cluster.shapes) other.shapes.push(shape)
      cluster = other
      clusters.splice(at, 1)
      if (!hasGrown) break
      at = clusters.length // A larger box may reach the clusters that were passed.
    }
    clusters.push(cluster)
  }
  return clusters
}

const isRunningText = (segment: Segment) =>
  (isProse(segment) && !/^\([a-z]\)/.test(segment.text)) || CAPTION.test(segment.text)

/** Returns the box of all that a caption names: the figures above it, their titles, and what stands between. */
function figureAbove(
  caption: Segment,
  floats: readonly Float[],
  rest: readonly Segment[],
  bodySize: number,
): Box | undefined {
  const others = [
    ...rest.filter((one) => one !== caption && isRunningText(one)),
    ...floats.filter(({ kind }) => kind === 'table'),
  ]
  const isClear = (box: Box) => !others.some((other) => areNear(box, other, -2))
  const parts: Box[] = []
  const line = { ...boxAround([caption]), bottom: caption.top }
  for (const figure of floats
    .filter(({ kind, bottom }) => kind === 'figure' && bottom < caption.top + 2)
    .sort((a, b) => b.bottom - a.bottom)) {
    const isNear = boxAround([line, ...parts]).top - figure.bottom < bodySize * MAX_CAPTION_DISTANCE_EM
    if (isNear && isClear(boxAround([line, ...parts, figure]))) parts.push(figure)
  }
  if (!parts.some((part) => overlapX(part, caption) > -bodySize * MAX_CAPTION_DISTANCE_EM)) return undefined
  const isTitleOf = (part: Box, segment: Segment) =>
    segment.bottom < part.top + 1 &&
    areNear(part, segment, bodySize * MAX_TITLE_GAP_EM) &&
    Math.abs(centerX(part) - centerX(segment)) < bodySize &&
    !SECTION_NUMBER.test(segment.text)
  const titles = rest.filter(
    (one) => !isProse(one) && parts.some((part) => isTitleOf(part, one)) && isClear(grow(one, one.size)),
  )
  const around = boxAround([...parts, ...titles])
  const between = rest.filter((one) => holdsCenterOf({ ...around, bottom: caption.top }, one))
  return boxAround([around, ...between])
}

/** Moves the ticks, axis titles and legends around a figure from `rest` into it. `shapes` include sideways labels. */
function attachLabels(figure: Float, rest: Segment[], shapes: readonly Box[], bodySize: number) {
  const running = rest.filter(isRunningText)
  const belongsToText = (segment: Segment) =>
    running.some(
      (other) => Math.abs(other.size - segment.size) < 0.3 && areNear(other, segment, segment.size * 0.7),
    )
  const isHeading = ({ text, size }: Segment) => size > bodySize * 0.95 && SECTION_NUMBER.test(text)
  const reach = bodySize * MAX_LABEL_GAP_EM
  const candidates = rest.filter(
    (segment) =>
      areNear(figure, segment, reach * 4) &&
      segment.size < bodySize * 1.15 &&
      !isHeading(segment) &&
      !belongsToText(segment),
  )
  const isLabel = (segment: Segment) =>
    areNear(figure, segment, reach) &&
    (overlapX(figure, segment) > widthOf(segment) * 0.6 || widthOf(segment) < bodySize * 4) &&
    !holdsAny(grow(boxAround([figure, segment]), -1), running)
  const attachTexts = () => {
    for (let labels = remove(candidates, isLabel); labels.length; labels = remove(candidates, isLabel)) {
      figure.segments.push(...remove(rest, (segment) => labels.includes(segment)))
      extend(figure, boxAround(labels))
    }
  }
  attachTexts()
  for (const shape of shapes) {
    const isBeside = areNear(figure, shape, bodySize * MAX_TITLE_GAP_EM * 2) && overlapY(figure, shape) > 0
    const widened = boxAround([figure, shape])
    if (!isBeside || rest.some((segment) => areNear(widened, segment, -2))) continue
    extend(figure, widened)
    // The key of the colours has labels of its own.
    attachTexts()
  }
}
