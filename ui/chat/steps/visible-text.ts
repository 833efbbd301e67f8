// Replaces technical names in the text that an agent writes about its work.
import { instance, type TextPair, tTask } from '../../common/texts'
import { preserveUrls } from '../clean-text'
import { humanizeTechnicalToolName, subagentNames } from './tool-names'

const IDENTIFIER = String.raw`(?:mcp__\w+__\w+|plugin\.[\w.-]+|plugin_\w+|(?:doc|media)\.[\w.-]+|todowrite)`

const SUBAGENT = `(?:${Object.keys(subagentNames).join('|')})`

const TECHNICAL_NAMES = new RegExp(String.raw`\b(?:${IDENTIFIER}|${SUBAGENT})\b`, 'gi')
const TECHNICAL_ONLY = new RegExp(`^${IDENTIFIER}$`, 'i')
const SUBAGENT_WORD = new RegExp(String.raw`\b${SUBAGENT}\b`, 'i')
const LEADING_NAMES = [IDENTIFIER, SUBAGENT].map((name) => new RegExp(String.raw`^${name}\s*[:：-]\s*`, 'i'))

export const containsSubagentName = (text: string): boolean => SUBAGENT_WORD.test(text)

export const looksLikeToolName = (text: string): boolean =>
  /^(?:mcp__|plugin\.|doc\.)|[_.]/i.test(text.trim())

/** Whether the text has technical names, which users would not understand. */
export const isTechnical = (text: string): boolean =>
  TECHNICAL_ONLY.test(text) || looksLikeToolName(text) || containsSubagentName(text)

/** Returns only the task from a text like "document-qa: Compare the chapters". */
export const withoutLeadingName = (text: string): string =>
  LEADING_NAMES.reduce((rest, name) => rest.replace(name, ''), text)

const skillPhrase = (verb: string) =>
  new RegExp(`${verb}\\s*[「"'\`]?([^「」"'\`\\s]+)[」"'\`]?\\s*(?:skill|技能)`, 'gi')

const skillPhrases: [pattern: RegExp, text: TextPair][] = [
  [skillPhrase('使用'), ['sivu276', '进行{{name}}']],
  [skillPhrase('调用'), ['sivu277', '执行{{name}}']],
  [skillPhrase('切换到'), ['sivu278', '转入{{name}}']],
  [/(?:skill|技能)\s*路由/gi, ['sivu279', '执行路径']],
  [/\bskill\b/gi, ['sivu280', '流程']],
]

export const replaceTechnicalToolNames = (text: string): string =>
  preserveUrls(text, (masked) =>
    skillPhrases.reduce(
      (rest, [pattern, pair]) =>
        rest.replace(pattern, (_whole, name) => tTask(...pair, typeof name === 'string' ? { name } : {})),
      masked.replace(TECHNICAL_NAMES, humanizeTechnicalToolName),
    ),
  )

/** Translations for the beginnings of reasoning, because models think in English about questions in Chinese. */
const englishPhrases: [pattern: RegExp, chinese: string][] = [
  [/^I should directly /i, '我应该直接'],
  [/^I should first /i, '我应该先'],
  [/^I should /i, '我应该'],
  [/^I might need to /i, '我可能需要'],
  [/^I need to /i, '我需要'],
  [/^I will /i, '我会'],
  [/^I'll /i, '我会'],
  [/^Let me /i, '让我'],
  [/^First,\s*/i, '先，'],
  [/^Next,\s*/i, '接着，'],
  [/^Then,\s*/i, '然后，'],
  [/^Finally,\s*/i, '最后，'],
  [/^The user asks /i, '用户在问'],
  [/^The user wants /i, '用户希望'],
  [/^To answer this,\s*/i, '为回答这个问题，'],
  [/^To do that,\s*/i, '为此，'],
  [/\busing\b/gi, '使用'],
  [/\bdirectly read\b/gi, '直接读取'],
  [/\bread from\b/gi, '读取'],
  [/\bsearch for\b/gi, '检索'],
  [/\blook for\b/gi, '查找'],
]

/** Replaces technical names. In the Chinese interface it also translates common English phrases of models. */
export function localizeVisibleReasoningText(text: string): string {
  const readable = replaceTechnicalToolNames(text)
  if (instance.language !== 'zh') return readable
  return preserveUrls(readable, (masked) => masked.split(/\r?\n/).map(localizeLine).join('\n'))
}

const localizeLine = (line: string): string =>
  englishPhrases.reduce((rest, [pattern, chinese]) => rest.replace(pattern, chinese), line.trim())
