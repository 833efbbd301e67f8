// Breaks the texts of a flow into lines, and places them.
import { widthOf } from '../../common/pages/box'
import { DESCENT_EM } from '../../common/pages/content/page-content'
import type { Flow, Paragraph, Part } from '../model'
import type { Script } from './fonts'
import type { MeasuredText } from './measured-text'
import { isLoose, pitchFor, type Setting, type SourcePitches, scaleOf } from './settings'
import { type StackItem, stack } from './stack'

export interface SetPart {
  part: Part
  scale: number
  firstBaseline: number
  pitch: number
  /** The index of its first word, and those at which its lines end. */
  start: number
  lineEnds: number[]
}

export interface Measures {
  texts: ReadonlyMap<Paragraph, MeasuredText>
  pitches: SourcePitches
  script: Script
}

/** The index of the next word to set in each paragraph that has begun. */
export type Progress = ReadonlyMap<Paragraph, number>

/**
 * White space between paragraphs may shrink to this share of itself, and less when it would only make room for larger
 * type or wider lines.
 */
const MIN_SPACE_SHARE = { heading: 0.6, belowHeading: 0.85, paragraph: 0.45, loose: 0.75 }
/** How many lines the white space above a paragraph may grow. It is noticed least above a heading. */
const MAX_EXTRA_GAP = { heading: 0.8, belowHeading: 0.1, paragraph: 0.5 }
/** The same for a heading at the end of its flow, to keep it close to what stays in place below, like references. */
const MAX_GAP_BEFORE_LAST_HEADING = 100
/** How many more lines than in the source may go on to the next column. */
const MAX_LINES_PUSHED_ON = 4
/** At least so many lines of a divided paragraph stand in the next column, unless the source has fewer there. */
const MIN_LINES_LEFT = 2
/** At least so many lines follow a heading at the foot of a column, unless the source has fewer there. */
const MIN_LINES_BELOW_HEADING = 2

interface DraftPart extends Omit<SetPart, 'firstBaseline'> {
  item: StackItem
}

/** Returns undefined when the flow is too full for this setting. */
export function setFlow(
  flow: Flow,
  setting: Setting,
  progress: Progress,
  measures: Measures,
): SetPart[] | undefined {
  const drafts: DraftPart[] = []
  const place = (parts: readonly DraftPart[], wantedEnd: number, items = parts.map(({ item }) => item)) => {
    const last = parts.at(-1) as DraftPart
    const foot = setting.isLast
      ? Infinity
      : flow.foot - last.part.paragraph.look.size * last.scale * DESCENT_EM
    const top = firstBaselineIn(flow, (parts[0] as DraftPart).part)
    return stack(items, { top, wantedEnd: Math.min(wantedEnd, foot), foot: foot + 0.5 })
  }
  for (const [at, part] of flow.parts.entries()) {
    const text = measures.texts.get(part.paragraph) as MeasuredText
    const start = progress.get(part.paragraph) ?? 0
    if (start === text.length && start) continue // Earlier parts hold the whole text.
    const draft = draftOf(
      part,
      { above: flow.parts[at - 1], isLast: !flow.parts[at + 1] },
      start,
      setting,
      measures,
    )
    const lineEnds = breakLines(text, part, start, draft.scale, setting.isLast)
    if (!lineEnds) return undefined
    if (part.laterLineCount) {
      const upToHere = [...drafts, draft]
      const capacityBelow = (placed: ReturnType<typeof place>) => {
        const before = placed?.at(-1)?.firstBaseline
        const room = before === undefined ? -1 : part.lastBaseline - before
        return Math.floor(room / draft.pitch + 0.25) + 1
      }
      const tight =
        place(upToHere, Number.NEGATIVE_INFINITY, upToHere.map(withNaturalGap)) ??
        place(upToHere, Number.NEGATIVE_INFINITY)
      const loose = place(upToHere, part.lastBaseline)
      const count = linesHere(part, lineEnds.length, capacityBelow(loose), capacityBelow(tight))
      const isLoneHeading =
        drafts.at(-1)?.part.paragraph.look.isHeading &&
        (count ?? 0) < Math.min(part.lineCount, MIN_LINES_BELOW_HEADING)
      if ((count === undefined || isLoneHeading) && !setting.isLast) return undefined
      lineEnds.length = count ?? lineEnds.length
      if (!lineEnds.length) continue
    }
    drafts.push({
      ...draft,
      lineEnds,
      item: { ...draft.item, extent: (lineEnds.length - 1) * draft.pitch },
    })
  }
  if (!drafts.length) return []
  const stacked = place(drafts, (flow.parts.at(-1) as Part).lastBaseline)
  return stacked?.map(({ firstBaseline, stretch }, at) => {
    const { item: _, pitch, ...draft } = drafts[at] as DraftPart
    return { ...draft, firstBaseline, pitch: pitch * stretch }
  })
}

/**
 * Returns the baseline at which the flow begins. When the text above `first` went to earlier flows, a tall formula takes
 * its place, which must not reach higher.
 */
function firstBaselineIn({ parts: [top] }: Flow, first: Part): number {
  return top ? Math.max(top.firstBaseline, top.top + first.firstBaseline - first.top) : first.firstBaseline
}

const withNaturalGap = ({ item }: DraftPart): StackItem => ({
  ...item,
  gap: { ...item.gap, least: item.gap.natural },
})

/**
 * Returns how many of a paragraph's lines stay in this column, or undefined when too many would go on to the next. The
 * column holds `least` lines when the text above is spread, and `most` when it is not.
 */
function linesHere(part: Part, total: number, least: number, most: number): number | undefined {
  const usualLater = (total * part.laterLineCount) / (part.lineCount + part.laterLineCount)
  const wanted = Math.max(least, Math.ceil(total - usualLater))
  const count = Math.max(0, Math.min(most, wanted, total - Math.min(MIN_LINES_LEFT, Math.floor(usualLater))))
  return total - count > usualLater + MAX_LINES_PUSHED_ON ? undefined : count
}

function draftOf(
  part: Part,
  { above, isLast }: { above: Part | undefined; isLast: boolean },
  start: number,
  setting: Setting,
  { pitches, script }: Measures,
): DraftPart {
  const { look, inset } = part.paragraph
  const sourcePitch = pitches.of(part)
  const pitch = pitchFor(look, sourcePitch, setting, script)
  const distance = above ? part.firstBaseline - above.lastBaseline : 0
  const isBesideInset = inset || above?.paragraph.inset
  const space = isBesideInset ? Math.max(0, part.top - (above?.bottom ?? 0)) : distance - sourcePitch
  const natural = isBesideInset ? distance : pitch + space
  const isBelowHeading = above?.paragraph.look.isHeading && !look.isHeading
  const place = isBelowHeading ? 'belowHeading' : look.isHeading ? 'heading' : 'paragraph'
  const minShare = Math.max(MIN_SPACE_SHARE[place], isLoose(setting) ? MIN_SPACE_SHARE.loose : 0)
  const item: StackItem = {
    source: part.firstBaseline,
    isAnchor: look.isHeading,
    extent: 0,
    gap: {
      least: natural - Math.max(0, space) * (1 - minShare),
      natural,
      most: natural + pitch * (isLast && look.isHeading ? MAX_GAP_BEFORE_LAST_HEADING : MAX_EXTRA_GAP[place]),
    },
  }
  return { part, scale: inset ? 1 : scaleOf(look, setting), pitch, start, lineEnds: [], item }
}

/** Returns undefined when a word is wider than its line, unless it may stick out. */
function breakLines(
  text: MeasuredText,
  part: Part,
  start: number,
  scale: number,
  mayStickOut = false,
): number[] | undefined {
  const ends: number[] = []
  const isJustified = part.alignment === 'justify'
  for (let next = start; next < text.length; ) {
    const indent = next ? part.otherIndent : part.firstIndent
    const end = text.endOfLine(next, Math.max(1, widthOf(part) - indent) / scale, isJustified)
    if (end === next && !mayStickOut) return undefined
    next = Math.max(end, next + 1)
    ends.push(next)
  }
  return ends
}
