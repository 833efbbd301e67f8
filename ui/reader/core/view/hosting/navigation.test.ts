/*
 * Checks that starting the navigation with null leaves a scale alone that was set before the page
 * sizes were known.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { ViewerApplication } from '../../../../../base/pdf/types'
import { Navigation } from './navigation'

test('a zoom chosen while the page sizes are still being read stays', async () => {
  const pdfViewer = {
    currentScaleValue: '',
    pagesPromise: wait(10).then(() => {
      // Runs just before `pagesPromise` resolves, so code waiting for the promise already finds
      // the chosen scale and must not overwrite it.
      pdfViewer.currentScaleValue = '0.6'
    }),
  }
  const navigation = new Navigation({
    application: { pdfViewer } as unknown as ViewerApplication,
    scrollContainer: new EventTarget() as HTMLElement,
    pageLabels: Promise.resolve([]),
    findAnnotation: () => undefined,
    flash() {},
    onHistoryChange() {},
    signal: new AbortController().signal,
  })
  await navigation.start(null)
  expect(pdfViewer.currentScaleValue).toBe('0.6')
})
