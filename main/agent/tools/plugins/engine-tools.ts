// The tools for the common kinds of plugin: speech recognition and synthesis, PDF conversion and translation.
import { z } from 'zod'
import { textOf } from '../../../../base/values'
import { persistTranscriptForWorkspaceInput } from '../generated/transcripts'
import { optionalInteger, optionalMap, optionalNumber, optionalText, requireText } from '../inputs'
import type { ToolContext } from '../tool'
import type { CallFiles } from './call-files'
import { callPluginMethod } from './methods'
import { definePluginTool } from './plugin-tool'
import { registerResult } from './results'

/**
 * Offers common kinds of plugin work under fixed inputs, although plugins name their methods
 * differently. The tools resolve the files, make the folders and give `callPluginMethod` a list of
 * names, of which the first that succeeds counts. Afterwards a transcript is linked with its
 * input, while audio and documents are registered as results. Folders are made after the paths are
 * chosen and before the call, since the plugin may write to them.
 */
export const pluginTranscript = definePluginTool({
  name: 'plugin.transcript',
  description:
    'Run transcript on a plugin. Use plugins like Whisper/FunASR with transcript/transcribe methods.',
  fallback: 'Failed to run transcript',
  input: {
    pluginId: z.string(),
    inputFile: optionalText,
    modelId: optionalText,
    modelValue: optionalText,
    language: optionalText,
    maxLength: optionalInteger(0),
    options: optionalMap,
  },
  async run({ pluginId, modelId, modelValue, language, maxLength, options, ...input }, files, context) {
    const inputFile = (await files.optionalInput('inputFile', input.inputFile)) ?? null
    // With only `modelId: 'small'`, both members are `small`, so a plugin may read either. An
    // empty language counts as none and becomes `auto`.
    const choices = { modelId, modelValue: modelValue || modelId, language: language || 'auto', maxLength }
    // Later members win: `options` can replace the model or the language, but not the input file,
    // which was resolved above and is written last.
    const payload = await files.checked({ ...choices, ...options, inputFile })
    await files.makeFolders()
    const { method, result } = await callPluginMethod(
      pluginId,
      ['transcript', 'transcribe'],
      payload,
      context,
    )
    const workspaceAssociation = await persistTranscriptForWorkspaceInput(inputFile, result, context)
    return { pluginId, method, result, workspaceAssociation }
  },
})

export const pluginTts = definePluginTool({
  name: 'plugin.tts',
  description: 'Run text-to-speech on a plugin. It tries synthesize/ttsGenerate/generate methods.',
  fallback: 'Failed to run plugin TTS',
  input: {
    pluginId: z.string(),
    text: z.string(),
    voice: optionalText,
    language: optionalText,
    speed: optionalNumber,
    pitch: optionalNumber,
    format: optionalText,
    fileFormat: optionalText,
    sampleRate: optionalNumber,
    outputPath: optionalText,
    options: optionalMap,
  },
  async run({ pluginId, options, ...speech }, files, context) {
    // `options` come last and can replace any of the named inputs. The text is still required as
    // an input of its own, even if `options` hold one.
    const payload = await files.checked({ ...speech, text: requireText(speech.text, 'text'), ...options })
    // Read from the payload and not from the input, because `options` may have set the path. The
    // second argument is the name to use by default.
    const outputPath = await files.outputFile(payload.outputPath, `tts-output${audioExtensionOf(speech)}`)
    await files.makeFolders()
    const methods = ['synthesize', 'ttsGenerate', 'generate']
    return writeWithPlugin(pluginId, methods, { ...payload, outputPath }, context)
  },
})

export const pluginPdfParse = definePluginTool({
  name: 'plugin.pdf_parse',
  description: 'Convert PDF to Markdown with plugin convert/parsePdf methods.',
  fallback: 'Failed to convert PDF to Markdown with plugin',
  input: {
    pluginId: z.string(),
    filePath: optionalText,
    inputFiles: z.array(z.string()).optional(),
    outputDir: optionalText,
    pages: optionalInteger(1),
    options: optionalMap,
  },
  async run({ pluginId, pages, options, ...input }, files, context) {
    const inputFiles = await findParseInputs(input, files)
    // The folder is decided by the tool's own `outputDir` input, so one in `options` is taken out
    // and dropped.
    const { outputDir: _replaced, ...extra } = options ?? {}
    // Files and pages are added only when they are given. Otherwise an undefined member would
    // overwrite what `options` say. Pages start at 1, so the test for a truthy value loses no
    // valid number.
    const payload = await files.checked({
      ...extra,
      ...(inputFiles && { inputFiles }),
      ...(pages && { pages }),
    })
    // Chosen from the finished payload, and then put over it in the call, so the plugin gets this
    // folder.
    const outputDir = await files.parseFolder(input.outputDir, payload)
    await files.makeFolders()
    const { method, result } = await callPluginMethod(
      pluginId,
      ['convert', 'parsePdf'],
      { ...payload, outputDir },
      context,
    )
    // Unlike speech and translation, a conversion is given a folder and not a file path, so the
    // result is registered with a file name.
    const registered = await registerResult(
      result,
      { fileName: await files.parsedFileName(payload) },
      context,
    )
    return { pluginId, method, outputDir, result, ...registered }
  },
})

export const pluginPdfTranslate = definePluginTool({
  name: 'plugin.pdf_translate',
  description: 'Translate PDF/document with plugin translatePdf/translate methods.',
  fallback: 'Failed to translate with plugin',
  input: {
    pluginId: z.string(),
    filePath: optionalText,
    sourceLang: optionalText,
    targetLang: optionalText,
    model: optionalText,
    pageRange: optionalText,
    prompt: optionalText,
    outputPath: optionalText,
    options: optionalMap,
  },
  async run({ pluginId, options, ...translation }, files, context) {
    const filePath = await files.optionalInput('filePath', translation.filePath)
    // The resolved file is written last, so a path in `options` can't take its place.
    const payload = await files.checked({ ...translation, ...options, filePath })
    // Without an input file the default name becomes `translated-document-translated.pdf`.
    const name = filePath ? await files.nameOf(filePath) : 'translated-document'
    const outputPath = await files.outputFile(payload.outputPath, `${name}-translated.pdf`)
    await files.makeFolders()
    const methods = ['translatePdf', 'translate']
    return writeWithPlugin(pluginId, methods, { ...payload, outputPath }, context)
  },
})

/** Lets the plugin write a file, and registers it. */
async function writeWithPlugin(
  pluginId: string,
  methods: string[],
  payload: { outputPath: string },
  context: ToolContext,
) {
  const { outputPath } = payload
  // The payload already holds the chosen path, so the plugin, the registration and the answer to
  // the model all use the same one.
  const { method, result } = await callPluginMethod(pluginId, methods, payload, context)
  return { pluginId, method, outputPath, result, ...(await registerResult(result, { outputPath }, context)) }
}

/**
 * An explicit `fileFormat` wins, with or without its dot, so `.WAV` gives `.wav`. Otherwise the
 * format is searched for known parts: `riff-24khz-16bit` gives `.wav`, and an unknown or missing
 * format gives `.mp3`.
 */
function audioExtensionOf({ fileFormat, format = '' }: { fileFormat?: string; format?: string }): string {
  const named = textOf(fileFormat).toLowerCase().replace(/^\./, '')
  if (named) return `.${named}`
  // Tested before the wav names, so a format that mentions both `webm` and `pcm` gives `.webm`.
  if (/webm|opus/i.test(format)) return '.webm'
  return /pcm|riff|wav/i.test(format) ? '.wav' : '.mp3'
}

async function findParseInputs(
  { inputFiles, filePath }: { inputFiles?: string[]; filePath?: string },
  files: CallFiles,
): Promise<string[] | undefined> {
  // An empty list counts as no list, and the single path is used. Without that too, undefined
  // tells the caller to leave the files in `options` alone.
  if (!inputFiles?.length) {
    const path = await files.optionalInput('filePath', filePath)
    return path ? [path] : undefined
  }
  const paths = await Promise.all(inputFiles.map((value) => files.findInput(value)))
  // Files that weren't found are left out and the others keep their order. The call fails only
  // when none remains, so one wrong path among three still converts two files.
  const found = paths.filter((path) => path !== undefined)
  if (!found.length) throw new Error('inputFiles not found')
  return found
}
