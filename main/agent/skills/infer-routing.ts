// Guesses from keywords what a skill is good for, when its author did not say.
import type { SkillRouting } from '../../../bridge/skills'

/**
 * All fields are required so that `combine` can merge routes without checking for gaps.
 */
type Route = Required<SkillRouting>

const route = (intents: string[], subagent: string, fileTypes: string[], priority: number): Route => ({
  intents,
  preferredSubagents: [subagent],
  fileTypes,
  priority,
})
const mediaRoute = (fileTypes: string[], priority: number) =>
  route(['media'], 'media-transcript-reader', fileTypes, priority)
const documentRoute = (fileTypes: string[], priority: number) =>
  route(['qa', 'search'], 'doc-reader', fileTypes, priority)

const MEDIA_TYPES = ['mp3', 'wav', 'm4a', 'aac', 'flac', 'ogg', 'mp4', 'mov', 'mkv', 'webm']
const TRANSCRIPT_ROUTE = mediaRoute(MEDIA_TYPES, 88)
const DOWNLOAD_ROUTE = mediaRoute(['mp4', 'mov', 'mkv', 'webm', 'mp3', 'm4a'], 84)
const SPEECH_ROUTE = mediaRoute(['mp3', 'wav', 'webm', 'm4a'], 78)
const SUMMARY_ROUTE = route(['summary'], 'summary-writer', [], 82)
/**
 * `inferPluginSkillRouting` looks for this very object, so `PLUGIN_RULES` must refer to it and not
 * to an equal copy.
 */
const PDF_ROUTE = documentRoute(['pdf', 'docx'], 72)

const TRANSCRIPT_WORDS =
  /transcript|transcribe|asr|speech[-\s]?recognition|speech[-\s]?to[-\s]?text|subtitle/i
const DOWNLOAD_WORDS = /ytdlp|youtube|youtu\.be|download video|download subtitle|subtitle downloader/i

type Rule = [RegExp, Route]

/**
 * Tested against the slug of the name; all matching rules count, not just the first.
 * `plugin-pdf2zh` matches two, which differ only in priority, and the higher 74 wins over 72. The
 * lookahead keeps the exact name `plugin-ytdlp` at 84, whereas `my-plugin-ytdlp` gets the
 * transcript route with 88.
 */
const SLUG_RULES: Rule[] = [
  [/^plugin-ytdlp$/, mediaRoute(MEDIA_TYPES, 84)],
  [/^(?!plugin-ytdlp$).*\bplugin-(ytdlp|whisper|funasr|parakeet)\b/, TRANSCRIPT_ROUTE],
  [/\bplugin-(mineru|pdf2zh)\b/, PDF_ROUTE],
  [/^plugin-pdf2zh$/, { ...PDF_ROUTE, priority: 74 }],
  [/\bplugin-(openai|ollama|gemini|deepseek|siliconflow|xai|zhipu)\b/, documentRoute([], 60)],
  [/\bplugin-(kokoro|qwen3tts|microsoftai)\b/, SPEECH_ROUTE],
]

/**
 * Tested against text in its original case, hence the `i` flags.
 */
const TEXT_RULES: Rule[] = [
  [TRANSCRIPT_WORDS, TRANSCRIPT_ROUTE],
  [DOWNLOAD_WORDS, DOWNLOAD_ROUTE],
  [/mindmap|mind map|markmap/i, route(['mindmap'], 'mindmap-writer', [], 86)],
  [/summary|summari|takeaway|digest|key points/i, SUMMARY_ROUTE],
  [/citation|evidence|verify|validate/i, route(['citation'], 'citation-checker', [], 76)],
  [
    /pdf|document|docx|question|answer|\bqa\b|search|find|locate|retrieve|extract|read file/i,
    documentRoute(['pdf', 'docx', 'md', 'txt'], 72),
  ],
  [/text[-\s]?to[-\s]?speech|\btts\b|synthesize|voice clone|voice design/i, SPEECH_ROUTE],
]

const PLUGIN_RULES: Rule[] = [
  [TRANSCRIPT_WORDS, TRANSCRIPT_ROUTE],
  [DOWNLOAD_WORDS, DOWNLOAD_ROUTE],
  [/pdf|document|mineru/i, PDF_ROUTE],
]

/**
 * Each run of other characters becomes one hyphen, so `Plugin: PDF2zh!` gives `plugin-pdf2zh`.
 * Underscores stay, so `plugin_ytdlp` fits no slug rule. A name without Latin letters, digits or
 * underscores gives an empty slug.
 */
export const toRouteSlug = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9_]+/g, '-')
    .replace(/^-|-$/g, '')

/**
 * The slug rules see the name alone, the text rules all three texts. The result is undefined when
 * nothing matches.
 */
export function inferSkillRouting(name: string, description: string, content: string) {
  const text = [name, description, content].join('\n')
  return combine([...matching(SLUG_RULES, toRouteSlug(name)), ...matching(TEXT_RULES, text)])
}

/** `text` joins all texts in which the plugin describes itself. */
export function inferPluginSkillRouting(text: string) {
  const routes = matching(PLUGIN_RULES, text)
  // Words about summaries count only beside the PDF route. The priority then rises from 72 to 82,
  // unless another route is higher.
  if (routes.includes(PDF_ROUTE) && /summary|summari/i.test(text)) routes.push(SUMMARY_ROUTE)
  return combine(routes)
}

/**
 * Each field is settled separately, and the declared value goes first.
 */
export function mergeSkillRouting(
  declared?: SkillRouting,
  inferred?: SkillRouting,
): SkillRouting | undefined {
  if (!declared || !inferred) return declared ?? inferred
  // An empty declared list counts as undeclared, but a declared priority of 0 stands. Declared
  // `intents: []` and `priority: 0` with inferred `qa` and 72 give `qa` and 0.
  const listOf = (key: Exclude<keyof SkillRouting, 'priority'>) =>
    declared[key]?.length ? declared[key] : inferred[key]
  return {
    intents: listOf('intents'),
    preferredSubagents: listOf('preferredSubagents'),
    fileTypes: listOf('fileTypes'),
    priority: declared.priority ?? inferred.priority,
  }
}

const matching = (rules: Rule[], text: string): Route[] =>
  rules.filter(([pattern]) => pattern.test(text)).map(([, route]) => route)

function combine(routes: Route[]): SkillRouting | undefined {
  // Without this, `Math.max` of no values would make the priority `-Infinity`.
  if (routes.length === 0) return undefined
  // The set keeps first occurrences, so the rules' order carries over. Transcript and summary
  // routes give the intents `media`, `summary` and the priority 88.
  const union = (listOf: (route: Route) => string[]) => [...new Set(routes.flatMap(listOf))]
  return {
    intents: union((route) => route.intents),
    preferredSubagents: union((route) => route.preferredSubagents),
    fileTypes: union((route) => route.fileTypes),
    priority: Math.max(...routes.map((route) => route.priority)),
  }
}
