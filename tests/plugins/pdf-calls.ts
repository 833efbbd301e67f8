// Calls the PDF engines as the window does, for journeys and benchmarks. The files are outside the library.
import { readFileSync } from 'node:fs'
import type { RunningApp } from '../running-app'

/** Returns the Markdown. */
export async function convertPdf({ page }: RunningApp, path: string, config = {}): Promise<string> {
  await page.evaluate((chosen) => SIVU.file.rememberOutsideFiles([chosen]), path)
  const request = { fileData: { path }, config }
  const { data } = await page.evaluate(async (parse) => {
    await SIVU.file.rememberOutsideFiles([parse.fileData.path])
    return SIVU.plugin.localParsePdf('PDF2MD', parse)
  }, request)
  return readFileSync(data.mdPath, 'utf8')
}

/** Translates with the service of `addTranslationService`. Returns the paths of both results; throws if it fails. */
export async function translatePdf(
  { page }: RunningApp,
  path: string,
  options: { model: string; signalId?: string },
) {
  await page.evaluate((chosen) => SIVU.file.rememberOutsideFiles([chosen]), path)
  const request = {
    fileData: { path },
    translateId: 'zh_cn-own-PDF2ZH',
    provider: 'own',
    targetLang: 'zh_cn',
    ...options,
  }
  const reply = await page.evaluate(async (translation) => {
    await SIVU.file.rememberOutsideFiles([translation.fileData.path])
    return SIVU.plugin.pluginTranslate('PDF2ZH', translation)
  }, request)
  if (!reply.success) throw new Error(reply.error.message)
  return reply.data
}

export async function addTranslationService({ page }: RunningApp, sdkBaseURL: string) {
  const service = {
    id: 'own',
    name: 'My service',
    apiKey: 'sk-4711',
    sdkBaseURL,
    models: ['chinese', 'fail-at-4', 'slow'].map((id) => ({ id })),
  }
  await page.evaluate((created) => SIVU.agent.createService(created), service)
}
