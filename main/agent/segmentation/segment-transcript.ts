// Regroups a transcript into readable subtitle lines with the help of a model.
import { CodedError } from '../../../base/errors/coded-error'
import { normalizeMaxCharsPerLine } from '../../../base/subtitles/transcript'
import type { TranscriptItem } from '../../../base/subtitles/types'
import { splitThinking } from '../../../base/thinking'
import { messageOf, textOf } from '../../../base/values'
import type { TranscriptSegmentRequest, TranscriptSegmentResult } from '../../../bridge/ai'
import { createUuid, getWorkspaceLibraryPath, notify } from '../../host'
import type { AppWindow } from '../../platform'
import { AnswerPushes } from '../../plugins'
import { AgentPushes } from '../chat/agent-pushes'
import { quietSignals } from '../runner'
import { resolveAgentProvider } from '../services/services'
import { parseWindowPlan, planSegmentBatches, type SegmentBatch } from './batches'
import {
  endsOf,
  findOverLimitGroup,
  groupsToTranscriptItems,
  parseJsonSubtitleGroups,
  parseStructuredSubtitleGroups,
  parseSubtitleLines,
  type SubtitleGroup,
} from './groups'
import { buildRefinePrompt, buildStructuredSegmentPrompt, buildWindowPlanPrompt } from './prompts'
import { type AgentTextTaskOptions, runAgentTextTask } from './text-task'
import { countChars, extractTranscriptUnits, type TranscriptUnit } from './units'

// For longer transcripts the model first reads the whole text, to find good places to cut it.
const MAX_UNPLANNED_UNITS = 120
/**
 * Exceeding either limit is enough: 100 units with 30 characters each stay below 120 units, but
 * their 3000 characters call for a plan.
 */
const MAX_UNPLANNED_CHARS = 2200

const SCENE = 'translation'

export interface SegmentationRun {
  window: AppWindow
  request: TranscriptSegmentRequest
  /**
   * Names the run in the pushed progress and in `quietSignals`, and is the stem of the names of
   * the structured requests.
   */
  signalId: string
  /** Ends the run between requests to the model and within them. */
  signal: AbortSignal
}

/** What all requests to the model have in common. */
type Task = Omit<AgentTextTaskOptions, 'prompt'>

/**
 * Any error that arrives after the signal has been aborted counts as the cancel, whatever its
 * type, and gives a successful reply without lines. Other errors go on to the caller.
 */
export async function segmentTranscript(run: SegmentationRun): Promise<TranscriptSegmentResult> {
  const { signalId, signal } = run
  try {
    return { success: true, signalId, ...(await segmentAll(run)) }
  } catch (error) {
    if (!signal.aborted) throw error
    return { success: true, aborted: true, signalId }
  }
}

async function segmentAll({ window, request, signalId, signal }: SegmentationRun) {
  const { units, source } = extractTranscriptUnits(request.rawPayload, request.transcriptItems)
  if (!units.length) throw new CodedError('transcriptEmpty', {})
  const provider = await resolveAgentProvider(textOf(request.serviceId), textOf(request.modelId))
  const workspace = textOf(request.workspacePath) || getWorkspaceLibraryPath()
  const maxCharsPerLine = normalizeMaxCharsPerLine(request.maxCharsPerLine)
  const task: Task = { window, signalId, signal, provider, workspace }

  // The batches push their text themselves, so `AgentPushes` should only push the tasks.
  quietSignals.add(signalId)
  const pushes = new AgentPushes(window, signalId, SCENE)
  try {
    const transcriptItems: TranscriptItem[] = []
    let shownText = ''
    // The batches run one after another, because each needs the text shown so far as its prefix.
    // After a first answer "[0-79] One", the second batch pushes that line followed by its own, so
    // the window always gets the whole text.
    for (const batch of await planBatches(task, units)) {
      const { groups, answer } = await segmentBatch(task, batch, shownText, maxCharsPerLine)
      transcriptItems.push(...groupsToTranscriptItems(groups, batch))
      shownText = `${shownText}${answer}\n`
    }
    if (!transcriptItems.length) throw new CodedError('transcriptNotSegmented', {})
    return { source, transcriptItems }
  } finally {
    pushes.dispose()
    // Also needed after a failure or a cancel, since the name would otherwise stay in the set
    // after the run.
    quietSignals.delete(signalId)
  }
}

async function planBatches(task: Task, units: TranscriptUnit[]): Promise<SegmentBatch[]> {
  const chars = units.reduce((sum, { text }) => sum + countChars(text), 0)
  if (units.length <= MAX_UNPLANNED_UNITS && chars <= MAX_UNPLANNED_CHARS) return planSegmentBatches(units)
  try {
    const { text } = await runAgentTextTask({ ...task, prompt: buildWindowPlanPrompt(units) })
    // A plan with a gap, an overlap or a missing end is parsed as undefined, and the units are
    // then cut by size.
    return parseWindowPlan(text, units) ?? planSegmentBatches(units)
  } catch (error) {
    // A cancel also lands here. Without this line it would pass for a failed plan, and the run
    // would go on to the first batch.
    task.signal.throwIfAborted()
    // A small model may fail on the whole transcript and still handle its batches.
    console.warn('[transcript][ai-segmentation-plan-fallback]', { message: messageOf(error) })
    return planSegmentBatches(units)
  }
}

/**
 * Streams the lines for the user first, then asks for them again in structured form and prefers
 * that result. A failure of the streamed request isn't caught, so it ends the whole run, while one
 * of the structured request leaves the draft in use.
 */
async function segmentBatch(task: Task, batch: SegmentBatch, prefix: string, maxCharsPerLine: number) {
  const origin = { chatId: task.signalId, scene: SCENE, messageId: createUuid() } as const
  const pushes = new AnswerPushes(({ message, fullMessage }) => {
    // Splits the full text each time rather than the new piece, because a thinking block can
    // stretch over several pieces.
    const { answer = '' } = splitThinking(fullMessage)
    notify(task.window, 'chat:progress', { ...origin, message, fullMessage: prefix + answer })
  })
  try {
    const { text: answer } = await runAgentTextTask({
      ...task,
      prompt: buildRefinePrompt(batch, maxCharsPerLine),
      onDelta: (delta) => pushes.add(delta),
    })
    pushes.flush()
    const draft = parseStreamedSegmentation(answer, batch, maxCharsPerLine)
    const groups = await structureBatch(task, batch, answer, maxCharsPerLine)
    return { groups: groups ?? draft, answer }
  } finally {
    pushes.drop()
  }
}

/** Returns undefined when the structured answer can't be used. The streamed answer is then good enough. */
async function structureBatch(
  task: Task,
  batch: SegmentBatch,
  draftText: string,
  maxCharsPerLine: number,
): Promise<SubtitleGroup[] | undefined> {
  const [start, end] = endsOf(batch)
  try {
    // Runs under its own name, such as "x:structured:80-120" for a run named "x", but with the
    // signal of the task, so a cancel ends it as well. It has no `onDelta`, so its text doesn't
    // reach the progress of the batch.
    const { text, structuredOutput } = await runAgentTextTask({
      ...task,
      signalId: `${task.signalId}:structured:${start}-${end}`,
      prompt: buildStructuredSegmentPrompt(batch, maxCharsPerLine, draftText),
      outputFormat: SUBTITLE_GROUPS_FORMAT,
      maxTurns: 20,
    })
    const groups = parseStructuredSubtitleGroups(structuredOutput ?? text, batch)
    if (!groups)
      console.warn('[transcript][ai-segmentation-structured-missing]', { start, end, structuredOutput })
    return groups
  } catch (error) {
    task.signal.throwIfAborted()
    const message = messageOf(error)
    console.warn('[transcript][ai-segmentation-structured-fallback]', { start, end, message })
    return undefined
  }
}

function parseStreamedSegmentation(
  answer: string,
  batch: SegmentBatch,
  maxCharsPerLine: number,
): SubtitleGroup[] {
  const [start, end] = endsOf(batch)
  const groups = parseSubtitleLines(answer, batch) ?? parseJsonSubtitleGroups(answer, batch)
  if (!groups) {
    console.warn('[transcript][ai-segmentation-unparseable]', { start, end, answer })
    // Keeps every unit as a line of its own, so an answer in no known form loses the regrouping
    // but none of the transcript.
    return batch.map(({ index, text }) => ({ startIndex: index, endIndex: index, text }))
  }
  // A line over the limit is only logged and stays in the draft.
  const overLimit = findOverLimitGroup(groups, maxCharsPerLine)
  if (overLimit)
    console.warn('[transcript][ai-segmentation-limit-exceeded]', { maxCharsPerLine, ...overLimit })
  return groups
}

/**
 * The names must match those that `parseStructuredSubtitleGroups` reads and the prompt lists. The
 * schema can't express that the ranges cover the batch, so `normalizeSubtitleGroups` fills gaps
 * and skips overlapping entries afterwards.
 */
const SUBTITLE_GROUPS_FORMAT = {
  type: 'json_schema' as const,
  schema: {
    type: 'object',
    additionalProperties: false,
    required: ['subtitleGroups'],
    properties: {
      subtitleGroups: {
        type: 'array',
        items: {
          type: 'object',
          additionalProperties: false,
          required: ['startIndex', 'endIndex', 'text'],
          properties: {
            startIndex: { type: 'integer' },
            endIndex: { type: 'integer' },
            text: { type: 'string' },
          },
        },
      },
    },
  },
}
