// Readable names for the tools, subagents and plugin operations of agents.
import { type TextPair, tTask } from '../../common/texts'

/**
 * A row of the tables that findTool searches. Rows are tried in order, so where two could match
 * the same key, the more specific one has to come first.
 */
interface ToolName {
  /** The tool is recognised by a normalised key that contains one of these. */
  aliases: string[]
  /**
   * The key of the text and its Chinese wording, spread into tTask as its first arguments.
   */
  name: TextPair
  /** The name with the title of the video. */
  titled?: TextPair
}

/**
 * Searched first by both buildFriendlyNameFromKey and nameOfOperation, so these rows win over the
 * other tables. Aliases are listed with "." and with "_" because normalizeTaskKey keeps a single
 * underscore. Rows without titled keep their plain name even when a title is known.
 */
const mediaTools: ToolName[] = [
  {
    aliases: ['ytdlp_info', 'video.info', 'video_info'],
    name: ['sivu262', '解析视频信息'],
    titled: ['sivu261', '解析{{title}}信息'],
  },
  {
    aliases: ['ytdlp_download_video', 'video.download', 'video_download'],
    name: ['sivu260', '下载视频'],
    titled: ['sivu259', '下载{{title}}视频'],
  },
  {
    aliases: ['audio.download', 'audio_download'],
    name: ['sivu264', '下载音频'],
    titled: ['sivu263', '下载{{title}}音频'],
  },
  {
    aliases: ['ytdlp_download_subtitles', 'subtitle.download', 'subtitle_download'],
    name: ['sivu258', '下载字幕'],
    titled: ['sivu257', '下载{{title}}字幕'],
  },
  {
    aliases: ['subtitle.list', 'subtitle_list'],
    name: ['sivu256', '获取字幕列表'],
    titled: ['sivu255', '获取{{title}}字幕列表'],
  },
  { aliases: ['ytdlp_cancel', 'task.cancel', 'task_cancel'], name: ['sivu247', '取消下载任务'] },
  { aliases: ['doc.store', 'store_file'], name: ['sivu254', '保存文件到项目'] },
]

/**
 * Only nameOfOperation searches these rows. Their aliases are short and match inside longer words,
 * so a new alias must not occur by chance in the keys of other operations.
 */
const pluginJobs: ToolName[] = [
  { aliases: ['transcript', 'transcribe'], name: ['sivu249', '音频转录'] },
  { aliases: ['tts', 'synthesize', 'generate'], name: ['sivu324', '语音合成'] },
  { aliases: ['pdf_parse', 'parsepdf', 'convert'], name: ['sivu251', 'PDF 转 Markdown'] },
  { aliases: ['pdf_translate', 'translatepdf'], name: ['sivu250', '翻译PDF'] },
  { aliases: ['model_install', 'installmodel', 'downloadmodel', 'pullmodel'], name: ['sivu252', '安装模型'] },
  { aliases: ['model_list'], name: ['sivu253', '获取模型列表'] },
]

/** The subagents that take over parts of an agent's work. */
export const subagentNames: Record<string, TextPair> = {
  'goal-orchestrator': ['sivu270', '任务规划'],
  'workspace-file-search': ['sivu271', '资料定位'],
  'media-transcript-qa': ['sivu272', '媒体内容分析'],
  'document-qa': ['sivu273', '文档问答'],
  'document-deep-summary': ['sivu274', '深度总结'],
  'long-context-summary': ['sivu275', '长文整理'],
  'document-mindmap': ['sivu155', '思维导图'],
  'doc-reader': ['sivu2357', '文档阅读'],
  'media-transcript-reader': ['sivu2358', '转录阅读'],
  'summary-writer': ['sivu2359', '答案整理'],
  'mindmap-writer': ['sivu155', '思维导图'],
  'citation-checker': ['sivu2360', '引用核查'],
}

/**
 * Only buildFriendlyNameFromKey searches these rows, after mediaTools. The generated rows accept
 * each subagent in two spellings, because normalizeTaskKey keeps the hyphen of "document-qa" but
 * turns "document qa" into "document.qa".
 */
const otherTools: ToolName[] = [
  { aliases: ['doc.read', 'doc_read', 'read_doc'], name: ['sivu2352', '读取文档'] },
  { aliases: ['doc.search', 'doc_search', 'search_doc'], name: ['sivu2353', '检索文档'] },
  { aliases: ['doc.list', 'doc_list', 'list_doc'], name: ['sivu2354', '查看文档列表'] },
  {
    aliases: ['media.read_transcript', 'media_read_transcript', 'read_transcript'],
    name: ['sivu2355', '读取转录内容'],
  },
  { aliases: ['todowrite', 'todo.write', 'todo_write'], name: ['sivu2356', '更新任务清单'] },
  { aliases: ['operation_exec'], name: ['sivu268', '执行插件能力'] },
  ...Object.entries(subagentNames).map(([id, name]) => ({ aliases: [id, id.replaceAll('-', '.')], name })),
]

/** Names for all other tools. The first row counts in which each list has a word of the key. */
const namesByWords: [lists: string[], name: TextPair][] = [
  [
    ['cancel stop abort', 'download video audio subtitle task'],
    ['sivu247', '取消下载任务'],
  ],
  [['cancel stop abort'], ['sivu248', '取消任务']],
  [['transcript transcribe asr speech2text stt'], ['sivu249', '音频转录']],
  [['tts synthesize synthesis speech text2speech'], ['sivu324', '语音合成']],
  [
    ['pdf', 'translate translation'],
    ['sivu250', '翻译PDF'],
  ],
  [
    ['pdf', 'parse extract convert read'],
    ['sivu251', 'PDF 转 Markdown'],
  ],
  [
    ['model', 'install download pull'],
    ['sivu252', '安装模型'],
  ],
  [
    ['model', 'list query get fetch'],
    ['sivu253', '获取模型列表'],
  ],
  [['store save export import'], ['sivu254', '保存文件到项目']],
  [
    ['doc', 'read'],
    ['sivu2352', '读取文档'],
  ],
  [
    ['doc document', 'reader reading review'],
    ['sivu2357', '文档阅读'],
  ],
  [
    ['doc', 'search'],
    ['sivu2353', '检索文档'],
  ],
  [
    ['doc', 'list'],
    ['sivu2354', '查看文档列表'],
  ],
  [
    ['document doc', 'qa question answer ask'],
    ['sivu273', '文档问答'],
  ],
  [
    ['media', 'read transcript'],
    ['sivu2355', '读取转录内容'],
  ],
  [
    ['media transcript', 'reader reading review inspect'],
    ['sivu2358', '转录阅读'],
  ],
  [
    ['todo', 'write'],
    ['sivu2356', '更新任务清单'],
  ],
  [['plan planner orchestrator route routing'], ['sivu270', '任务规划']],
  [
    ['workspace context material source', 'search locate find lookup'],
    ['sivu271', '资料定位'],
  ],
  [
    ['summary', 'writer write draft synthesis synthesize compose'],
    ['sivu2359', '答案整理'],
  ],
  [
    ['citation evidence', 'checker check verify validate review'],
    ['sivu2360', '引用核查'],
  ],
  [['mindmap markmap'], ['sivu155', '思维导图']],
  [
    ['mind', 'map'],
    ['sivu155', '思维导图'],
  ],
  [
    ['subtitle', 'list query get fetch'],
    ['sivu256', '获取字幕列表'],
  ],
  [
    ['subtitle', 'download export'],
    ['sivu258', '下载字幕'],
  ],
  [
    ['video', 'download export save'],
    ['sivu260', '下载视频'],
  ],
  [
    ['video', 'info analyze analyse inspect parse'],
    ['sivu262', '解析视频信息'],
  ],
  [
    ['audio', 'download export save'],
    ['sivu264', '下载音频'],
  ],
  [['translate translation'], ['sivu265', '翻译内容']],
  [['parse extract convert read'], ['sivu266', '解析内容']],
  [['list query get fetch'], ['sivu267', '获取信息']],
]

/** Returns the name in lower case with "." between its parts, without the name of an MCP server. */
export function normalizeTaskKey(name: string): string {
  const text = name.trim().toLowerCase()
  // Takes the last part that is not empty: mcp__sivu_docs__doc_search gives doc_search.
  const tool = text.startsWith('mcp__') ? (text.split('__').findLast(Boolean) ?? '') : text
  // The order matters: replacing other characters can put separators side by side, which the next
  // step then joins. "doc - read" becomes "doc.-.read" and then "doc.read". A name without Latin
  // letters or digits ends as an empty text.
  return tool
    .replace(/_{2,}/g, '.')
    .replace(/[^a-z0-9._-]+/g, '.')
    .replace(/[._-]{2,}/g, '.')
    .replace(/^[._-]+|[._-]+$/g, '')
}

/** Returns an empty text for an unknown tool. */
export function buildFriendlyNameFromKey(key: string): string {
  // Compares whole words here, unlike the aliases, so "reader" does not count as "read". An empty
  // key matches nothing.
  const words = new Set(key.split(/[._-]+/))
  const isIn = (list: string) => list.split(' ').some((word) => words.has(word))
  // Aliases are tried before words. The key plugin.fetch_model contains no alias, but "model" and
  // "fetch" satisfy both lists of the row for 获取模型列表. The broad rows, such as the one for 获取信息,
  // stand at the end because they would otherwise take this key first.
  const name =
    findTool([...mediaTools, ...otherTools], key)?.name ??
    namesByWords.find(([lists]) => lists.every(isIn))?.[1]
  return name ? tTask(...name) : ''
}

/** Returns what a plugin does, with the title of the video if there is one, or an empty text for other tools. */
export function nameOfOperation(key: string, title: string): string {
  // Leaves out otherTools, so doc.read gives an empty text here and buildReadableTaskName goes on
  // to buildFriendlyNameFromKey.
  const tool = findTool([...mediaTools, ...pluginJobs], key)
  if (!tool) return ''
  // The title from titleOf already has its 《》, so 《鲸》 gives 下载《鲸》视频.
  return title && tool.titled ? tTask(...tool.titled, { title }) : tTask(...tool.name)
}

/** Returns the readable name of a tool or, if it has none, its identifier without technical prefixes. */
export function humanizeTechnicalToolName(identifier: string): string {
  // Also serves as the callback of a replace call, which passes the offset of the match as second
  // argument. An optional second parameter here would receive that number.
  const key = normalizeTaskKey(identifier)
  // An empty key is returned as it is. The fallback starts from the identifier and not from the
  // key, which keeps capitals: plugin.Frobnicate becomes Frobnicate.
  return key && (buildFriendlyNameFromKey(key) || simplifyIdentifier(identifier.trim()))
}

/**
 * Prefixes go first, while their underscores are still there to be recognised; then the remaining
 * ones become dots, as in my_notes.txt to my.notes.txt. If nothing is left, as with "plugin.", the
 * identifier itself is returned.
 */
export const simplifyIdentifier = (identifier: string): string =>
  identifier
    .replace(/^mcp__[^_]+__/i, '')
    .replace(/^plugin[._]/i, '')
    .replace(/__?/g, '.') || identifier

/**
 * Needs a normalised key, because the aliases are in lower case and includes respects case. An
 * alias may stand anywhere: plugin.ytdlp_download_video is found by ytdlp_download_video.
 */
const findTool = (tools: ToolName[], key: string): ToolName | undefined =>
  tools.find(({ aliases }) => aliases.some((alias) => key.includes(alias)))
