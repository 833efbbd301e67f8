// Writes the skill's instructions for a plugin that declares no operations, by the kinds of work that its manifest
// suggests.
import type { SkillPluginInfo } from '../../../../bridge/skills'

/** All texts are in lower case. */
interface PluginTraits {
  id: string
  /**
   * Empty if the manifest names no category, so that no `includes` test below succeeds.
   */
  category: string
  /**
   * The features joined with spaces. A phrase can therefore match across two of them: `PDF` and
   * `Parse` together read `pdf parse`.
   */
  features: string
  hasModels: boolean
}

/**
 * The two names serve different texts: `kind` goes into the instructions, `label` into the Chinese
 * description that `buildPluginSkill` writes.
 */
interface PluginCategory {
  kind: string
  label: string
  /**
   * The patterns have no `i` flag, so they and the `includes` texts must be written in lower case.
   */
  matches(traits: PluginTraits): boolean
  /**
   * Each string is set apart by blank lines in the finished skill.
   */
  paragraphs: string[]
}

/**
 * Categories do not exclude each other, and their order here is the order of the sections. A
 * plugin with the id `whisper-cli` gets the model section first and then the transcript section.
 */
const CATEGORIES: PluginCategory[] = [
  {
    kind: 'model',
    label: '模型管理',
    // These ids count even when the manifest declares no models.
    matches: ({ id, hasModels }) => hasModels || /whisper|funasr|ollama|kokoro/.test(id),
    paragraphs: [
      '## Model Ops',
      '1. Call `plugin.model_list` first to inspect available models.',
      '2. If target model missing/uninstalled, call `plugin.model_install`.',
      '3. Re-run `plugin.model_list` to verify installation state.',
      'Example: `plugin.model_list { pluginId }`, `plugin.model_install { pluginId, modelId | modelValue | model }`.',
    ],
  },
  {
    kind: 'transcript',
    label: '转录',
    // One sign is enough, whether it comes from the category, the id or the features.
    matches: ({ id, category, features }) =>
      category.includes('speech') || /whisper|funasr/.test(id) || /transcript|asr/.test(features),
    paragraphs: [
      '## Transcript',
      'Use `plugin.transcript` for speech-to-text. Prefer passing `inputFile`, `modelId/modelValue`, `language`, and `maxLength`.',
      'If `inputFile` is a workspace media file, keep that exact file path so transcript output can be written back to the same workspace file record.',
    ],
  },
  {
    kind: 'tts',
    label: '语音合成',
    matches: ({ id, category, features }) =>
      category.includes('tts') || id.includes('tts') || /tts|speech synthesis/.test(features),
    paragraphs: [
      '## TTS',
      'Use `plugin.tts` for text-to-speech. Always provide `text`, and optionally `voice/language/speed/pitch/format/outputPath`.',
      'Generated audio should default to the workspace root. If the user provides a relative output path, resolve it from the workspace root; only keep absolute paths when the user explicitly provides an absolute path.',
    ],
  },
  {
    kind: 'pdf-parse',
    label: 'PDF转Markdown',
    // Lowering the case turns a feature such as `ParsePlugin` into `parseplugin`, which is why the
    // pattern has no word boundary there.
    matches: ({ id, features }) => /parseplugin|pdf parse/.test(features) || /parsepdf|mineru/.test(id),
    paragraphs: [
      '## PDF Parse',
      'Use `plugin.pdf_parse` with `filePath` (or `inputFiles`) and optional `outputDir/pages/options`.',
      'If outputDir is omitted, write parse artifacts into the workspace root.',
    ],
  },
  {
    kind: 'pdf-translate',
    label: 'PDF翻译',
    // A telling feature suffices on its own. Otherwise the category and the id must agree, so a
    // translator in the category `translate` whose id lacks `pdf` is not taken for a PDF
    // translator.
    matches: ({ id, category, features }) =>
      /translateplugin|pdf translate/.test(features) ||
      (category.includes('translate') && id.includes('pdf')),
    paragraphs: [
      '## PDF Translate',
      'Use `plugin.pdf_translate` with `filePath`, `targetLang`, and optional `sourceLang/model/pageRange/prompt/outputPath`.',
      'If outputPath is omitted, write the translated file into the workspace root.',
    ],
  },
  {
    kind: 'ytdlp',
    label: '视频下载',
    // The optional group accepts both `YouTube Downloader` and `YouTube Subtitles Downloader`,
    // once in lower case.
    matches: ({ id, features }) => id.includes('ytdlp') || /youtube (subtitles )?downloader/.test(features),
    paragraphs: [
      '## Ytdlp Workflow',
      '1. Call `plugin.ytdlp_info` with URL to fetch title/format metadata.',
      '2. Call `plugin.ytdlp_download_video` with URL to download the video.',
      '3. For agent workflows, omit `outputDir` unless the user explicitly requests a concrete absolute path.',
      '4. If user also asks transcript/subtitles, continue from `autoImported.targetPath` or `autoImported.file.path` and call a transcript-capable plugin next.',
      '5. If user asks subtitles, call `plugin.ytdlp_download_subtitles`.',
      '6. Only when the user explicitly provides an absolute `outputDir`, keep file in that target and skip auto-import.',
      '7. If the user gives a relative output folder, treat it as an implementation detail and still allow auto-import into the workspace.',
      '8. If user asks to stop task, call `plugin.ytdlp_cancel` with uuid.',
      'Default response should include local output path, imported workspace file info when available, and task uuid.',
    ],
  },
]

/**
 * The result may be empty. Both the instructions and the description have a fallback for that, so
 * the plugin still gets a skill.
 */
export function detectPluginCategories(plugin: SkillPluginInfo): PluginCategory[] {
  // Lowering happens here once for all categories. For `hasModels`, `needModel` must be exactly
  // `true` or `models` must have an entry; an empty list counts as no models.
  const traits = {
    id: plugin.pluginId.toLowerCase(),
    category: plugin.category?.toLowerCase() ?? '',
    features: plugin.features?.join(' ').toLowerCase() ?? '',
    hasModels: plugin.needModel === true || Boolean(plugin.models?.length),
  }
  return CATEGORIES.filter((category) => category.matches(traits))
}

/**
 * The summary prefers the two Chinese keys, then English, then the title. It uses `||`, so an
 * empty translation is passed over like a missing one.
 */
export function buildCategorySkillContent(
  { pluginId, descriptionLangs: summaries }: SkillPluginInfo,
  title: string,
  categories: PluginCategory[],
): string {
  // No categories join to an empty string, which is replaced by `plugin-operation` to keep the
  // parentheses filled.
  const kinds = categories.map(({ kind }) => kind).join(', ') || 'plugin-operation'
  return [
    `# ${title} Skill`,
    `Use this skill when user asks to operate plugin \`${pluginId}\` (${kinds}).`,
    `Plugin summary: ${summaries?.zh || summaries?.['zh-CN'] || summaries?.en || title}`,
    '## Plugin Binding',
    `- Always bind to pluginId: \`${pluginId}\`.`,
    '- All calls must use MCP server `sivu_plugins`.',
    ...categories.flatMap(({ paragraphs }) => paragraphs),
    '## Output Rules',
    '- Return real execution result. Do not fabricate plugin outputs.',
    '- If plugin call fails, include method, error, and a concrete retry suggestion.',
    '- Keep response concise and actionable.',
  ].join('\n\n')
}
