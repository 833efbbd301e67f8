// @vitest-environment jsdom
import '../../dev/test-dom'
import { expect, test, vi } from 'vitest'
import { type PluginTranslateResult, type TranslateStartParams, TranslationRun } from '../../translation'
import { PageTranslation } from './page-translation'

// The page below has two paragraphs, so a single text cannot be assigned to them and nothing may
// be applied.
test.each([
  ['is shown', ['Eins', 'Zwei'], false, true],
  ['of another length is dropped', ['Eins'], false, false],
  ['that arrives after Cancel is dropped', ['Eins', 'Zwei'], true, false],
])('a translation %s', async (_name, texts, isCancelled, isShown) => {
  // Stands in for the session. Only `applyTranslation` is a spy, since its calls show whether the
  // page was changed.
  const page = {
    extractParagraphs: async () => ['One', 'Two'].map((html) => ({ blockId: html, html })),
    applyTranslation: vi.fn(async () => 2),
    resetOriginalContent: async () => 0,
    isReady: () => true,
  }
  const getPluginTranslate = async () => {
    // Cancels while the request is under way. `run` is declared further down but has its value by
    // the time this is called.
    if (isCancelled) run.cancel()
    return { success: true, data: texts.map((text) => ({ text })) } as PluginTranslateResult
  }
  const run: TranslationRun = new TranslationRun({ getPluginTranslate, stop: () => {} })
  const translation = new PageTranslation(page, run)
  await translation.translateWebPage({ signalId: 'signal' } as TranslateStartParams)
  // The page and `shown` must agree: both changed, or neither.
  expect([page.applyTranslation.mock.calls.length > 0, Boolean(translation.shown)]).toEqual([
    isShown,
    isShown,
  ])
})
