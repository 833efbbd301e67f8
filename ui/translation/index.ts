// What readers use to translate. Most need three things:
//
//   const run = new TranslationRun(stores.translateService)
//   <TranslationControl run={run}>{(close) => <TranslatePanel startTranslate={…} … />}</TranslationControl>
//   const outcome = await run.start(params, async (job) => store(await job.translate(texts, showItem)))

export { TranslateHistoryPane } from './history/pane'
export { confirmTranslatingAgain } from './panel/confirm-again'
export { TranslatePanel } from './panel/translate-panel'
export type * from './params'
export { deletePdfTranslation } from './pdf/delete-translation'
export * from './pdf/pdf-params'
export { MineruPanel } from './pdf/pdf-parse-panel'
export { PdfTranslatePanel } from './pdf/pdf-translate-panel'
export { showTranslateWindow, useTranslateWindow } from './quick/opener'
export { ReadingModeTabsComponent } from './run/reading-mode-tabs'
export { CancelGauge, PanelButton, TranslationControl } from './run/toolbar-controls'
export { type TranslationJob, type TranslationOutcome, TranslationRun } from './run/translation-run'
export { PluginTranslateService } from './service/translate-service'
export type { PluginTranslateResult } from './service/types'
