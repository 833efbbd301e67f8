// What people read about the tasks of an agent: its to-do list in the words of the model, the work of its helpers, and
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

const TITLE_CHARS = 28

/** With the names and summaries that are shown. */
export const decorateTaskStepsForDisplay = (steps: ChatTaskStep[]): ChatTaskStep[] =>
  steps.map((step) => ({
    ...step,
    displayName: buildTaskPanelDisplayName(step, steps),
    displaySummary: replaceTechnicalToolNames(payloadOf(step)),
  }))

type Step = Pick<ChatTaskStep, 'name' | 'status' | 'kind' | 'summary' | 'output'>

/** The name, and how far it is. */
function buildTaskPanelDisplayName(step: Step, steps: Step[]): string {
  const name = buildReadableTaskName(step, steps)
  const { isSaid, text } = states[step.status] ?? states.error
  if (isSaid.test(name)) return name
  if (step.status === 'running' && CHINESE_VERB.test(name)) return `正在${name}`
  return tTask(...text, { name })
}

const CHINESE_VERB =
  /^(?:读取|检索|查看|规划|定位|分析|整理|核查|生成|更新|下载|解析|翻译|合成|总结|梳理|执行|处理)/

/** Some names say by themselves how far they are. */
const states: Record<ChatTaskStep['status'], { isSaid: RegExp; text: TextPair }> = {
  pending: { isSaid: /^(?:等待|待执行)/, text: ['sivu2362', '待执行：{{name}}'] },
  running: { isSaid: /^正在/, text: ['sivu2361', '处理中：{{name}}'] },
  completed: { isSaid: /^(?:已|完成)/, text: ['sivu2363', '已完成：{{name}}'] },
  error: { isSaid: /失败$/, text: ['sivu2364', '执行失败：{{name}}'] },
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

/** The model words it freely; what it often means has one name. "" when it is the name of a tool that nobody knows. */
function buildModelDrivenTodoTaskName(name: string): string {
  if (looksLikeToolName(name) || containsSubagentName(name)) {
    return buildFriendlyNameFromKey(normalizeTaskKey(name))
  }
  const cleaned = cleanupUserFacingTaskName(name)
  const meant = todoNames.find(([patterns]) => patterns.every((pattern) => pattern.test(cleaned)))
  return meant ? tTask(...meant[1]) : cleaned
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

/** What the helper was told to do, where that is said in words. */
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

/** In one line, without the number or the sign that it had in a list. A figure at its beginning is no such number. */
const cleanupUserFacingTaskName = (name: string): string =>
  localizeVisibleReasoningText(name.trim())
    .replace(/^\d+\s*(?:[.)、:]|-\s)[\s.)、:-]*(?!\d)/, '')
    .replace(/^[-*+]\s*/, '')
    .replace(/\s+/g, ' ')
    .trim()

/** Of the video that was dealt with last. */
function titleOf(steps: Step[]): string {
  for (const step of steps.toReversed()) {
    const title = extractVideoTitleFromTaskPayload(payloadOf(step))
    if (title) return `《${title.length > TITLE_CHARS ? `${cutText(title, TITLE_CHARS)}…` : title}》`
  }
  return ''
}

const payloadOf = ({ summary, output }: Step): string => (summary || output || '').trim()
