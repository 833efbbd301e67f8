// Chooses the setting of each style, so that nearly all of a document looks the same.
import { groupBy, sumBy } from 'es-toolkit'
import type { Flow, Paragraph } from '../model'
import type { MeasuredText } from './measured-text'
import { type Measures, type SetPart, setFlow } from './set-flow'
import { isUsualSetting, type Setting, settingsFor, styleOf } from './settings'

/** The share of a style's text that must fit in a setting before all of it gets that setting. */
const FITTING_SHARE = 0.9
const MAX_EVENED_STEPS = 4
/** The largest share of a page that may be tighter than the rest. */
const MAX_TIGHTER_SHARE = 0.12

const lineCountOf = ({ parts }: Flow) => sumBy(parts, ({ lineCount }) => lineCount)

interface SetFlow {
  parts: SetPart[]
  /** The index of its setting. */
  index: number
}

/** Returns the set parts of each flow. `flows` are in reading order, since paragraphs may continue in the next one. */
export function setFlows(flows: readonly Flow[], measures: Measures): SetPart[][] {
  const settings = settingsFor(measures.script)
  const usual = usualSettings(flows, settings, measures)
  const first = setEach(flows, settings, measures, (at) => usual.get(styleOf(flows[at] as Flow)) ?? 0)
  const even = evenOutPages(
    flows,
    first.map(({ index }) => index),
    settings.findLastIndex(isUsualSetting),
  )
  return setEach(flows, settings, measures, (at) => even[at] ?? 0).map(({ parts }) => parts)
}

/**
 * Sets each flow in the first setting in which it fits, beginning with the index that `startOf` returns. If it doesn't
 * fit, the earlier flow with the start of its first paragraph may be set as tightly, to take more of that paragraph.
 */
function setEach(
  flows: readonly Flow[],
  settings: readonly Setting[],
  measures: Measures,
  startOf: (at: number) => number,
): SetFlow[] {
  const progress = new Map<Paragraph, number>()
  const set: SetFlow[] = []
  /** For each paragraph, the last flow that holds a part of it, and the progress before that flow. */
  const holders = new Map<Paragraph, { at: number; before: [Paragraph, number][] }>()
  const tryToSet = (at: number, index: number): boolean => {
    const flow = flows[at] as Flow
    const parts = setFlow(flow, settings[index] as Setting, progress, measures)
    if (!parts) return false
    recordProgress(flow, parts, progress, measures)
    set[at] = { parts, index }
    return true
  }
  const restore = (entries: readonly [Paragraph, number][]) => {
    for (const [paragraph, count] of entries) progress.set(paragraph, count)
  }
  for (const [at, { parts }] of flows.entries()) {
    const before = parts.map(({ paragraph }): [Paragraph, number] => [
      paragraph,
      progress.get(paragraph) ?? 0,
    ])
    const holder = parts[0] && holders.get(parts[0].paragraph)
    const isSet = (index: number) => {
      if (tryToSet(at, index)) return true
      const earlier = holder && set[holder.at]
      if (!holder || !earlier || earlier.index >= index || index > earlier.index + MAX_EVENED_STEPS)
        return false
      restore(holder.before)
      if (tryToSet(holder.at, index) && tryToSet(at, index)) return true
      set[holder.at] = earlier
      restore(holder.before)
      recordProgress(flows[holder.at] as Flow, earlier.parts, progress, measures)
      return false
    }
    let index = startOf(at)
    while (index < settings.length && !isSet(index)) index++
    if (index === settings.length) throw new Error('A flow has no room for its text')
    for (const { paragraph } of parts) holders.set(paragraph, { at, before })
  }
  return set
}

/** Evens out slightly different settings on a page if much of it has the tighter one. Returns an index for each flow. */
function evenOutPages(flows: readonly Flow[], indexes: readonly number[], lastUsual: number): number[] {
  const even = [...indexes]
  const indexOf = (at: number) => indexes[at] as number
  const linesOf = (group: readonly number[]) => sumBy(group, (at) => lineCountOf(flows[at] as Flow))
  const pages = groupBy([...flows.keys()], (at) => `${flows[at]?.pageIndex} ${styleOf(flows[at] as Flow)}`)
  for (const group of Object.values(pages)) {
    const loosest = Math.min(...group.map(indexOf))
    const tightest = Math.max(loosest, Math.min(loosest + MAX_EVENED_STEPS, lastUsual))
    const similar = group.filter((at) => indexOf(at) <= tightest)
    const isTightEnough = (index: number) =>
      linesOf(similar.filter((at) => indexOf(at) > index)) <= linesOf(similar) * MAX_TIGHTER_SHARE
    const common = Math.min(...similar.map(indexOf).filter(isTightEnough))
    for (const at of similar) even[at] = Math.max(common, indexOf(at))
  }
  return even
}

/** Returns the index of each style's setting: the first in which most of its text fits. */
function usualSettings(
  flows: readonly Flow[],
  settings: readonly Setting[],
  measures: Measures,
): Map<number, number> {
  const usual = new Map<number, number>()
  const styles = flows.map(styleOf)
  const lineCounts = flows.map(lineCountOf)
  const totals = new Map<number, number>()
  for (const [at, style] of styles.entries())
    totals.set(style, (totals.get(style) ?? 0) + (lineCounts[at] ?? 0))
  for (const [index, setting] of settings.entries()) {
    const fitting = new Map<number, number>()
    const progress = new Map<Paragraph, number>()
    for (const [at, flow] of flows.entries()) {
      const style = styles[at] as number
      const parts = setFlow(flow, setting, progress, measures)
      if (parts) fitting.set(style, (fitting.get(style) ?? 0) + (lineCounts[at] ?? 0))
      recordProgress(flow, parts, progress, measures)
    }
    for (const [style, total] of totals)
      if (!usual.has(style) && (fitting.get(style) ?? 0) >= total * FITTING_SHARE) usual.set(style, index)
    if (usual.size === totals.size) break
  }
  return usual
}

/**
 * Records how many words of each paragraph are set up to the end of this flow. Without `set`, when the flow is too
 * full, the share of its source's lines decides.
 */
function recordProgress(
  { parts }: Flow,
  set: readonly SetPart[] | undefined,
  progress: Map<Paragraph, number>,
  { texts }: Measures,
) {
  for (const { part, lineEnds } of set ?? []) progress.set(part.paragraph, lineEnds.at(-1) ?? 0)
  for (const { paragraph, lineCount, laterLineCount } of set ? [] : parts) {
    const start = progress.get(paragraph) ?? 0
    const rest = (texts.get(paragraph) as MeasuredText).length - start
    progress.set(paragraph, start + Math.round((rest * lineCount) / (lineCount + laterLineCount)))
  }
}
