/*
 * Translates a PDF into two PDFs, one of them bilingual, and reports progress along the way. A
 * child reads the texts of the source, this side obtains the missing translations, and the same
 * child then writes both results into the job's folder. They are moved to their targets only after
 * everything is written. Translations kept on disk from an unfinished run are opened before asking
 * and cleared at the very end, so a failure at any step before that leaves them for the next run.
 */
import { dirname, join, parse, resolve } from 'node:path'
import { z } from 'zod'
import type { PluginContext } from '../../base/plugin/context'
import { findTranslationLanguage, type TranslationLanguage } from '../../base/translation/languages'
import { buildTranslationConstraints } from '../../base/translation/prompt'
import { textOf } from '../../base/values'
import { startChild } from '../common/child/start-child'
import { defineEngine } from '../common/engine'
import { describeLibrary } from '../common/engine-status'
import { EngineError } from '../common/errors'
import { type Job, runJob } from '../common/jobs'
import { optional, optionalCallback, optionalText } from '../common/options'
import { defaultOutputPath, placeOutputs, plainName, prepareOutputFolder } from '../common/output-files'
import { KeptTranslations } from './kept-translations'
import { chooseModel, getServiceConfig } from './services'
import { texts } from './texts'
import type { operations } from './translate.child'
import { translateTexts } from './translate-texts'
import { readTranslatedPages, writeTranslatedPages } from './translated-pages'

const DEFAULT_TARGET = 'zh_cn'
/** Where each stage begins and ends, in percent. */
const STAGES = { reading: [0, 10], asking: [10, 90], writing: [90, 99] } as const

const translateOptions = z.object({
  filePath: z.string().min(1),
  outputPath: optionalText,
  provider: optionalText,
  model: optionalText,
  targetLang: optionalText,
  sourceLang: optionalText,
  pageRange: optionalText,
  prompt: optionalText,
  glossary: optionalText,
  useGlossary: optional(z.boolean()),
  onProgress: optionalCallback<{ percentage: number }>(),
})

async function translate(job: Job, options: unknown) {
  const request = translateOptions.parse(options)
  const { context } = job
  const { filePath, targetLang = DEFAULT_TARGET, sourceLang = 'auto', pageRange, onProgress } = request
  const language = findTranslationLanguage(targetLang)
  if (!language) throw new EngineError(texts.unknownLanguage(targetLang))
  // Besides steering the requests, this object is hashed together with the document to find kept
  // translations. Another model, language or instruction therefore gives another key and starts
  // without them.
  const task = {
    ...(await chooseModel(context, request)),
    target: language.name,
    source: findTranslationLanguage(sourceLang)?.name ?? sourceLang,
    constraints: buildTranslationConstraints({
      ...request,
      prompt: request.prompt ?? textOf(context.prompt),
    }),
  }
  const { monoPath, dualPath, pagesPath } = outputPaths(
    filePath,
    request.outputPath ?? (await defaultOutputPath(job)),
    language,
  )
  await prepareOutputFolder(dirname(monoPath))
  // Maps the share of a stage, from 0 to 1, to the overall percentage: half of "asking" gives 10 +
  // 0.5 × 80 = 50. The writing stage ends at 99, as 100 is reported only once the outputs are in
  // place.
  const reporter = (stage: keyof typeof STAGES) => (share: number) => {
    const [from, to] = STAGES[stage]
    onProgress?.({ percentage: Math.floor(from + share * (to - from)) })
  }

  const child = startChild<typeof operations>(job, 'translate')
  const source = { path: filePath, pdfjsFolder: context.resolveLibrary('pdfjs-host') }
  const earlier = pagesPath ? await readTranslatedPages(pagesPath) : undefined
  const { sources, pageRanges } = await child.call(
    'read',
    { source, language, pageRange, earlier },
    reporter('reading'),
  )
  const kept = await KeptTranslations.open(context.pluginDataDir, filePath, task)
  // An empty translation counts as present here; only undefined is asked for.
  const asked = sources.filter(({ translation }) => translation === undefined)
  const answers = await translateTexts(
    job,
    asked.map(({ text }) => text),
    { ...task, kept, onProgress: reporter('asking') },
  )
  // Answers carry no index, so they are taken in the order of the questions. With sources A
  // (translated), B and C, the answers are for B and C, and shift() hands them out in that order.
  // This needs one answer for each text asked.
  const translations = sources.map(({ translation }) => translation ?? (answers.shift() as string))
  const finished = { monoPath: join(job.folder, 'mono.pdf'), dualPath: join(job.folder, 'dual.pdf') }
  // This call passes neither the source nor its pages, so it must follow "read" on the same child.
  await child.call('write', translations, finished, reporter('writing'))
  const outputs: [finished: string, target: string][] = [
    [finished.monoPath, monoPath],
    [finished.dualPath, dualPath],
  ]
  if (pagesPath) {
    const texts = sources.map(({ text }, at): [string, string] => [text, translations[at] as string])
    const pages = join(job.folder, 'pages.json')
    await writeTranslatedPages(pages, { pageRanges, texts })
    outputs.push([pages, pagesPath])
  }
  await placeOutputs(job, outputs)
  // Comes after the outputs are placed, since a failure there would otherwise lose translations
  // that are already paid for.
  await kept.clear()
  onProgress?.({ percentage: 100 })
  return { monoPath, dualPath, path: dualPath, pageRanges }
}

/** `outputPath` is a folder, or the bilingual file itself. Only a folder also gets the list of the translated pages. */
function outputPaths(filePath: string, outputPath: string, { code }: TranslationLanguage) {
  // For "out/a.PDF" the stem is "out/a", which gives "out/a-mono.pdf" beside the bilingual
  // "out/a.PDF".
  const isFile = /\.pdf$/i.test(outputPath)
  const stem = isFile
    ? outputPath.slice(0, -4)
    : join(outputPath, `${plainName(parse(filePath).name, 'document')}-${code}`)
  const paths = {
    monoPath: `${stem}-mono.pdf`,
    dualPath: isFile ? outputPath : `${stem}-dual.pdf`,
    pagesPath: isFile ? undefined : `${stem}-pages.json`,
  }
  // Both sides are resolved, so a relative and an absolute spelling of one path match. The check
  // runs before any folder is prepared.
  if ([paths.monoPath, paths.dualPath].some((path) => resolve(path) === resolve(filePath)))
    throw new EngineError(texts.sameFile)
  return paths
}

const describeEngines = (context: PluginContext) =>
  Promise.all([
    describeLibrary(context, 'pdf.js', 'pdfjs-host'),
    describeLibrary(context, 'pdf-lib', '@cantoo/pdf-lib'),
    describeLibrary(context, 'Skia (@napi-rs/canvas)', '@napi-rs/canvas'),
  ])

export const getInstance = defineEngine({
  getServiceConfig,
  translate: (context, options) => runJob(context, options, (job) => translate(job, options)),
  describeEngines,
})
