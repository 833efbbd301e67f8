// Guesses from keywords what a prompt asks for, and which skills and subagents suit it.
import { compact, uniq } from 'es-toolkit'
import { MIND_MAP_WORDS } from '../../../base/request-words'
import type { AgentSkill } from '../../../bridge/skills'
import { toRouteSlug } from '../skills/infer-routing'

/**
 * The single source for the SubagentName type and for the lookup in normalizeSubagentName. The
 * names must be written as slugs, because declared names are turned into slugs before they are
 * compared.
 */
const SUBAGENT_NAMES = [
  'doc-reader',
  'media-transcript-reader',
  'summary-writer',
  'mindmap-writer',
  'citation-checker',
] as const

export type SubagentName = (typeof SUBAGENT_NAMES)[number]

/** "general" is only given to prompts; "planner" and "storage" are only declared by skills. */
export type Intent =
  'mindmap' | 'summary' | 'media' | 'citation' | 'search' | 'qa' | 'general' | 'planner' | 'storage'

/**
 * A list and not a record, because the order counts where only the first match is used.
 */
type IntentPatterns = [Intent, RegExp][]

const DEFAULT_PRIORITY = 50

/**
 * Every matching pattern counts, so "What does the video say?" asks for both media and qa.
 */
const PROMPT_PATTERNS: IntentPatterns = [
  ['mindmap', MIND_MAP_WORDS],
  ['summary', /总结|摘要|概括|梳理|\bsummary\b|\bsummarize\b/i],
  ['media', /视频|音频|转录|字幕|transcript|subtitle|audio|video|youtube|youtu\.be/i],
  ['citation', /引用|证据|核查|校验|cite|citation|evidence|verify/i],
  ['search', /查找|检索|搜索|定位|find|search|locate/i],
  ['qa', /问|是否|什么|哪里|怎么|why|what|where|whether|question|answer|\bqa\b/i],
]

/**
 * Searched in a skill's name, description and whole content, so these intents come on top of the
 * declared ones.
 */
const SKILL_TEXT_PATTERNS: IntentPatterns = [
  [
    'media',
    /transcript|transcribe|asr|speech[-\s]?recognition|speech[-\s]?to[-\s]?text|subtitle|audio|video|youtube|ytdlp/i,
  ],
  ['summary', /summary|summari|takeaway|digest/i],
  ['mindmap', /mindmap|mind map|markmap/i],
  ['search', /search|find|locate|retrieve/i],
  ['qa', /\bqa\b|question|answer|read|extract|parse/i],
  ['citation', /citation|evidence|verify|validate/i],
]

/** The first pattern that matches the slug of a declared intent decides. */
const DECLARED_INTENT_PATTERNS: IntentPatterns = [
  ['mindmap', /mindmap|^map$/],
  ['summary', /summary/],
  ['search', /search|find|locate/],
  ['media', /media|transcript|audio|video|subtitle|download|youtube|ytdlp/],
  ['citation', /citation|evidence|verify/],
  ['planner', /plan|route|orchestrator/],
  ['storage', /store|import|save/],
  ['qa', /qa|question|answer|read/],
]

/**
 * A matching rule adds its intents and its subagent. A skill named document-qa gets qa, search and
 * doc-reader without declaring anything.
 */
const skillRoutingRules: { pattern: RegExp; intents: Intent[]; subagent: SubagentName }[] = [
  {
    pattern: /\b(document-deep-summary|long-context-summary)\b/i,
    intents: ['summary'],
    subagent: 'summary-writer',
  },
  { pattern: /\bdocument-mindmap\b/i, intents: ['mindmap'], subagent: 'mindmap-writer' },
  { pattern: /\b(document-qa|workspace-file-search)\b/i, intents: ['qa', 'search'], subagent: 'doc-reader' },
  { pattern: /\bmedia-transcript-qa\b/i, intents: ['media', 'qa'], subagent: 'media-transcript-reader' },
  {
    pattern: /\bplugin-(ytdlp|whisper|funasr|parakeet)\b/i,
    intents: ['media'],
    subagent: 'media-transcript-reader',
  },
  { pattern: /\b(citation|evidence)\b/i, intents: ['citation'], subagent: 'citation-checker' },
]

/** The subagent for a skill that declares none. The first entry that is among the skill's intents decides. */
const SUBAGENT_BY_INTENT: [Intent, SubagentName][] = [
  ['mindmap', 'mindmap-writer'],
  ['summary', 'summary-writer'],
  ['media', 'media-transcript-reader'],
  ['citation', 'citation-checker'],
  ['qa', 'doc-reader'],
  ['search', 'doc-reader'],
]

/** A prompt also gets the skills of these intents, besides those of its own. */
const SUPPORTING_INTENTS: Partial<Record<Intent, Intent[]>> = {
  general: ['qa', 'search'],
  qa: ['search'],
  summary: ['qa', 'search'],
  mindmap: ['qa', 'search'],
}

/**
 * The result is never empty: a prompt without keywords, such as "Hello", counts as general, which
 * also brings in the skills for qa and search.
 */
export function detectPromptIntents(prompt: string): Set<Intent> {
  const intents = matchingIntents(PROMPT_PATTERNS, prompt)
  return new Set(intents.length > 0 ? intents : ['general'])
}

export function routeSkill({ name, description, content, routing = {} }: AgentSkill) {
  const text = [name, description, content].join('\n')
  // The slug lets a name written with blanks, such as "Document QA", match as document-qa.
  const rules = skillRoutingRules.filter(
    ({ pattern }) => pattern.test(toRouteSlug(name)) || pattern.test(text),
  )
  // Declared intents that fit no pattern are dropped. The order of this list has no effect on the
  // fallback below, which goes by the order of SUBAGENT_BY_INTENT.
  const intents = uniq([
    ...compact((routing.intents ?? []).map(normalizeIntent)),
    ...rules.flatMap((rule) => rule.intents),
    ...matchingIntents(SKILL_TEXT_PATTERNS, text),
  ])
  // Unknown names are dropped. A citation skill that prefers only "planner" thus ends with an
  // empty list and falls back to citation-checker.
  const preferred = uniq([
    ...compact((routing.preferredSubagents ?? []).map(normalizeSubagentName)),
    ...rules.map((rule) => rule.subagent),
  ])
  // Stays undefined for a skill with only planner or storage intents, which then has no subagent
  // at all.
  const fallback = SUBAGENT_BY_INTENT.find(([intent]) => intents.includes(intent))?.[1]
  const { priority = DEFAULT_PRIORITY } = routing
  // The default above covers a missing priority, and this check covers NaN and infinity. NaN would
  // make the sorting by priority unreliable.
  return {
    intents,
    preferredSubagents: preferred.length > 0 ? preferred : compact([fallback]),
    priority: Number.isFinite(priority) ? priority : DEFAULT_PRIORITY,
  }
}

/**
 * Only the prompt's side is widened: a summary prompt accepts a qa skill, but a qa prompt doesn't
 * accept a summary skill. Skills with only planner or storage intents match no detected prompt.
 */
export const intentsMatch = (promptIntents: Set<Intent>, skillIntents: Intent[]): boolean =>
  [...promptIntents]
    .flatMap((intent) => [intent, ...(SUPPORTING_INTENTS[intent] ?? [])])
    .some((intent) => skillIntents.includes(intent))

const matchingIntents = (patterns: IntentPatterns, text: string): Intent[] =>
  patterns.filter(([, pattern]) => pattern.test(text)).map(([intent]) => intent)

/**
 * Takes one intent at most. "media-summary" fits two patterns and becomes summary, which stands
 * earlier in the table.
 */
const normalizeIntent = (declared: string): Intent | undefined =>
  matchingIntents(DECLARED_INTENT_PATTERNS, toRouteSlug(declared))[0]

const normalizeSubagentName = (declared: string) =>
  SUBAGENT_NAMES.find((name) => name === toRouteSlug(declared))
