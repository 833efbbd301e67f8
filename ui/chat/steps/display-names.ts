// Readable names for the tasks of an agent: its to-do list in the words of the model, the work of its subagents, and
// the tools that it uses.
import { cutText } from '../../../base/cut-text'
import { MIND_MAP_WORDS } from '../../../base/request-words'
import { type TextPair, tTask } from '../../common/texts'
import type { ChatTaskStep } from '../types'
import {
  extractOperationIdFromTaskPayload,
  extractPluginIdFromTaskPayload,
  extractVideoTitleFromTaskPayload,
} from './task-payload'
import {
  buildFriendlyNameFromKey,
  humanizeTechnicalToolName,
  nameOfOperation,
  normalizeTaskKey,
  simplifyIdentifier,
} from './tool-names'
import {
  containsSubagentName,
  isTechnical,
  localizeVisibleReasoningText,
  looksLikeToolName,
  replaceTechnicalToolNames,
  withoutLeadingName,
} from './visible-text'

const MAX_TITLE_CHARS = 28

/** Adds the names and summaries that are shown. */
export const decorateTaskStepsForDisplay = (steps: ChatTaskStep[]): ChatTaskStep[] =>
  steps.map((step) => ({
    ...step,
    displayName: buildTaskPanelDisplayName(step, steps),
    displaySummary: replaceTechnicalToolNames(payloadOf(step)),
  }))

type Step = Pick<ChatTaskStep, 'name' | 'status' | 'kind' | 'summary' | 'output'>

/** Returns the name of a step with its state. */
function buildTaskPanelDisplayName(step: Step, steps: Step[]): string {
  const name = buildReadableTaskName(step, steps)
  const { hasState, text } = states[step.status] ?? states.error
  if (hasState.test(name)) return name
  if (step.status === 'running' && CHINESE_VERB.test(name)) return `正在${name}`
  return tTask(...text, { name })
}

const CHINESE_VERB =
  /^(?:读取|检索|查看|规划|定位|分析|整理|核查|生成|更新|下载|解析|翻译|合成|总结|梳理|执行|处理)/

/** Names that match `hasState` already contain the state. */
const states: Record<ChatTaskStep['status'], { hasState: RegExp; text: TextPair }> = {
  pending: { hasState: /^(?:等待|待执行)/, text: ['sivu2362', '待执行：{{name}}'] },
  running: { hasState: /^正在/, text: ['sivu2361', '处理中：{{name}}'] },
  completed: { hasState: /^(?:已|完成)/, text: ['sivu2363', '已完成：{{name}}'] },
  error: { hasState: /失败$/, text: ['sivu2364', '执行失败：{{name}}'] },
}

function buildReadableTaskName(step: Step, steps: Step[]): string {
  const name = step.name.trim()
  if (step.kind === 'address') return tTask('sivu5201', '打开 {{address}}', { address: name })
  const payload = payloadOf(step)
  const own =
    (step.kind === 'todo' && buildModelDrivenTodoTaskName(name)) ||
    (step.kind === 'subagent' && buildModelDrivenSubagentTaskName(name, payload))
  if (own) return own

  const plainName = normalizeTaskName(name)
  const operation = normalizeTaskKey(extractOperationIdFromTaskPayload(payload))
  if (!operation && !looksLikeToolName(name)) return plainName

  const key = operation || normalizeTaskKey(name)
  const known = nameOfOperation(key, titleOf([...steps, step]))
  if (known) return known
  const pluginId = key.includes('operation_exec') && extractPluginIdFromTaskPayload(payload)
  if (pluginId) return tTask('sivu269', '执行 {{pluginId}} 插件能力', { pluginId })
  return buildFriendlyNameFromKey(key) || simplifyIdentifier(plainName)
}

/**
 * Returns the name of an entry in the to-do list. Common tasks have one name, however the model has worded them. For
 * the name of an unknown tool it returns an empty text.
 */
function buildModelDrivenTodoTaskName(name: string): string {
  if (looksLikeToolName(name) || containsSubagentName(name)) {
    return buildFriendlyNameFromKey(normalizeTaskKey(name))
  }
  const cleaned = cleanupUserFacingTaskName(name)
  const known = todoNames.find(([patterns]) => patterns.every((pattern) => pattern.test(cleaned)))
  return known ? tTask(...known[1]) : cleaned
}

const WRITING = /write|draft|compose|整理|撰写|生成/i

const todoNames: [patterns: RegExp[], name: TextPair][] = [
  [
    [/总结|摘要|概括|梳理|summary|summarize/i, /write|draft|compose|整理|撰写|生成|输出/i],
    ['sivu2359', '答案整理'],
  ],
  [[MIND_MAP_WORDS], ['sivu155', '思维导图']],
  [
    [/回复|回答|answer|response/i, WRITING],
    ['sivu2359', '答案整理'],
  ],
  [[/保存到项目|保存文件|save to project|save file/i], ['sivu254', '保存文件到项目']],
]

/** Returns the task of a subagent, or an empty text when it is not described in words. */
function buildModelDrivenSubagentTaskName(name: string, payload: string): string {
  if (!name) return ''
  const candidates = [withoutLeadingName(name), name, withoutLeadingName(payload), payload]
  for (const candidate of candidates) {
    const cleaned = cleanupUserFacingTaskName(candidate)
    if (cleaned && !isTechnical(candidate) && !isTechnical(cleaned)) return cleaned
  }
  return ''
}

function normalizeTaskName(name: string): string {
  if (!name) return tTask('sivu281', '工具')
  const isTool = /^(?:mcp__|plugin[._]|doc\.|media\.|todowrite$)/i.test(name) || containsSubagentName(name)
  return isTool ? humanizeTechnicalToolName(name) : cleanupUserFacingTaskName(name)
}

/** Removes line breaks, and the number or bullet of a list. A number that belongs to the text is kept. */
const cleanupUserFacingTaskName = (name: string): string =>
  localizeVisibleReasoningText(name.trim())
    .replace(/^\d+\s*(?:[.)、:]|-\s)[\s.)、:-]*(?!\d)/, '')
    .replace(/^[-*+]\s*/, '')
    .replace(/\s+/g, ' ')
    .trim()

/** Returns the title of the video that was processed last. */
function titleOf(steps: Step[]): string {
  for (const step of steps.toReversed()) {
    const title = extractVideoTitleFromTaskPayload(payloadOf(step))
    if (title) return `《${title.length > MAX_TITLE_CHARS ? `${cutText(title, MAX_TITLE_CHARS)}…` : title}》`
  }
  return ''
}

const payloadOf = ({ summary, output }: Step): string => (summary || output || '').trim()
