// Parse plugins report their progress in many shapes. This module converts them to a single one for the window.
import { isRecord, textOf } from '../../../base/values'
import type { PdfParseProgress, PdfParseStage } from '../../../bridge/plugins'
import type { OpenRecord } from '../../../bridge/records'

type StatusCode = PdfParseProgress['statusCode']

const STAGES: Record<StatusCode, PdfParseStage> = { 1: 'loading', 2: 'parsing', 3: 'generating' }

/**
 * A stage has to equal one of these words as a whole, after trimming and lower-casing, so '
 * Polling ' leads to code 2.
 */
const STAGE_WORDS: [StatusCode, string[]][] = [
  [1, ['loading', 'processing', 'creating_task', 'creating_batch', 'uploading', 'uploading_batch']],
  [2, ['parsing', 'ocr', 'processing_batch', 'polling']],
  [3, ['generating', 'downloading', 'completed']],
]

/**
 * Derives the number and the word from one code, so the fields can't disagree.
 */
export const stageFields = (statusCode: StatusCode) => ({
  statusCode,
  type: statusCode,
  stage: STAGES[statusCode],
  parseStage: STAGES[statusCode],
})

export function normalizeParseProgress(report: OpenRecord) {
  const nested = isRecord(report.progress) ? report.progress : {}
  const figures = [
    ...[nested.progress, nested.percentage, nested.percent],
    ...[report.progress, report.fileProgress, report.percentage, report.percent],
  ]
  // The first finite figure wins, nested ones before flat ones. For { progress: null,
  // fileProgress: 12, percent: 99 } the null becomes NaN and is passed over, which gives 12.
  const progress = figures.map(toNumber).find(Number.isFinite) ?? 0
  // The spread comes first so that the computed fields replace the report's own. A percentage in
  // the report survives even when it differs from the progress.
  return {
    ...report,
    progress,
    percentage: report.percentage ?? progress,
    ...stageFields(statusCodeOf(report, nested)),
  }
}

function statusCodeOf(report: OpenRecord, nested: OpenRecord): StatusCode {
  // Just the first value that isn't null or undefined is tried. A type of 'page' becomes NaN, and
  // the stage decides instead.
  const code = toNumber(report.statusCode ?? nested.statusCode ?? report.type)
  if (code === 1 || code === 2 || code === 3) return code

  const stage = textOf(report.stage).toLowerCase()
  const known = STAGE_WORDS.find(([, words]) => words.includes(stage))
  if (known) return known[0]

  // Reached with an unknown stage. Here a part of a word is enough, and text without a match
  // counts as loading.
  const state = (textOf(report.state) || textOf(nested.state)).toLowerCase()
  if (/parse|running|ocr/.test(state)) return 2
  return /complete|download/.test(state) ? 3 : 1
}

/** Unlike `Number`, this doesn't read null and empty text as 0. */
const toNumber = (value: unknown): number => (textOf(value) ? Number(value) : Number.NaN)
