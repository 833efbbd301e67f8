// Parses the models' answers, which come in several forms and count units in several ways. The resulting groups always
// cover every unit of the batch once and in order.

import { collapseSpace } from '../../../base/cut-text'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { isRecord, textOf } from '../../../base/values'
import type { SegmentBatch } from './batches'
import { countChars, joinUnitTexts } from './units'

/** One subtitle line, and the units that it covers, including both ends. */
export interface SubtitleGroup {
  startIndex: number
  endIndex: number
  /** An empty text stands for the text of the units. */
  text: string
}

const BULLET = /^(?:[-*•]\s*|\d+[.)]\s*)/
const LINE = /^[[【(（]?\s*(\d+)\s*(?:[-–—~～至]|to)\s*(\d+)\s*[\]】)）]?\s*[:：\-.、]?\s*(\S.*)$/i

/** Parses lines such as "[0-3] Open the settings". */
export function parseSubtitleLines(answer: string, batch: SegmentBatch): SubtitleGroup[] | undefined {
  const groups = answer.split('\n').flatMap((line) => {
    const [, start, end, text = ''] = LINE.exec(line.trim().replace(BULLET, '')) ?? []
    return text ? [{ startIndex: Number(start), endIndex: Number(end), text }] : []
  })
  return normalizeSubtitleGroups(groups, batch)
}

/** Parses a JSON list, alone or inside an object. The answer may contain prose around it. */
export function parseJsonSubtitleGroups(answer: string, batch: SegmentBatch): SubtitleGroup[] | undefined {
  const candidates = [/^\s*\[.*$/s, /\[.*\]/s, /\{.*\}/s].flatMap((part) => part.exec(answer)?.[0] ?? [])
  for (const candidate of candidates) {
    const list = listIn(parseJsonOrUndefined(candidate), ['groups', 'items'])
    if (list) return parseSubtitleGroupList(list, batch)
  }
  return undefined
}

export function parseStructuredSubtitleGroups(
  answer: unknown,
  batch: SegmentBatch,
): SubtitleGroup[] | undefined {
  const value = typeof answer === 'string' ? parseJsonOrUndefined(answer) : answer
  const list = listIn(value, ['subtitleGroups', 'groups', 'items'])
  return list && parseSubtitleGroupList(list, batch)
}

export const findOverLimitGroup = (groups: readonly SubtitleGroup[], maxCharsPerLine: number) =>
  groups.find(({ text }) => countChars(text) > maxCharsPerLine)

/** Each line lasts from the start of its first unit to the end of its last one. */
export const groupsToTranscriptItems = (
  groups: readonly SubtitleGroup[],
  batch: SegmentBatch,
): TranscriptItem[] =>
  groups.flatMap((group) => {
    const units = unitsOf(group, batch)
    const [first, last] = [units[0], units.at(-1)]
    return first && last ? [{ timestamps: { from: first.start, to: last.end }, text: group.text }] : []
  })

function listIn(value: unknown, keys: string[]): unknown[] | undefined {
  if (Array.isArray(value)) return value
  if (!isRecord(value)) return undefined
  return keys.map((key) => value[key]).find(Array.isArray)
}

function parseSubtitleGroupList(list: unknown[], batch: SegmentBatch): SubtitleGroup[] | undefined {
  const groups = list.filter(isRecord).map((entry) => ({
    startIndex: toIndex(entry.startIndex ?? entry.start ?? entry.from ?? entry.begin),
    endIndex: toIndex(entry.endIndex ?? entry.end ?? entry.to ?? entry.finish),
    text: textOf(entry.text),
  }))
  return normalizeSubtitleGroups(
    groups.filter(({ startIndex, endIndex }) => Number.isInteger(startIndex) && Number.isInteger(endIndex)),
    batch,
  )
}

const toIndex = (value: unknown): number => Number(textOf(value) || Number.NaN)

function normalizeSubtitleGroups(groups: SubtitleGroup[], batch: SegmentBatch): SubtitleGroup[] | undefined {
  const [first, last] = endsOf(batch)
  const covering: SubtitleGroup[] = []
  let next = first
  const fillUntil = (end: number) => {
    const gap = { startIndex: next, endIndex: end - 1, text: '' }
    if (unitsOf(gap, batch).length) covering.push(gap)
    next = end
  }
  for (const group of toAbsolute(groups, first, last)) {
    const startIndex = Math.max(first, group.startIndex)
    const endIndex = Math.min(last, group.endIndex)
    if (startIndex > endIndex || startIndex < next) continue
    fillUntil(startIndex)
    covering.push({ ...group, startIndex, endIndex })
    next = endIndex + 1
  }
  if (!covering.length) return undefined
  fillUntil(last + 1)
  return covering.map((group) => ({
    ...group,
    text: collapseSpace(group.text) || joinUnitTexts(unitsOf(group, batch)),
  }))
}

/** Some models ignore the numbers of the units and count those of each batch from 0 or from 1. */
function toAbsolute(groups: SubtitleGroup[], first: number, last: number): SubtitleGroup[] {
  const sorted = groups
    .map(({ startIndex, endIndex, text }) => ({
      startIndex: Math.min(startIndex, endIndex),
      endIndex: Math.max(startIndex, endIndex),
      text,
    }))
    .sort((a, b) => a.startIndex - b.startIndex)
  const origin = sorted[0]?.startIndex
  const isRelative = (origin === 0 || origin === 1) && (sorted.at(-1)?.endIndex ?? 0) <= last - first + origin
  const shift = isRelative ? first - origin : 0
  return sorted.map((group) => ({
    ...group,
    startIndex: group.startIndex + shift,
    endIndex: group.endIndex + shift,
  }))
}

const unitsOf = ({ startIndex, endIndex }: SubtitleGroup, batch: SegmentBatch) =>
  batch.filter(({ index }) => index >= startIndex && index <= endIndex)

export const endsOf = (batch: SegmentBatch): [first: number, last: number] => [
  batch[0].index,
  (batch.at(-1) ?? batch[0]).index,
]
