// @vitest-environment jsdom
import '../../dev/test-dom'
import { expect, test } from 'vitest'
import { parsePageSelection, toPageRanges } from '../../../base/pdf/page-selection'
import { normalizePdfTranslateServiceList, resolvePdfService } from './plugin-services'

// In '8--1' the end counts back from the last of ten pages, giving 8-10. The third row gives 3-6:
// reversed ends are swapped, 0 and 11 lie outside the document, and '3x' is read as 3. In the last
// row '3--9' would run from 3 to 2, so it matches no page.
test.each([
  ['2,4-6,8--1', '2-2 4-6 8-10'],
  ['2--2', '2-9'],
  ['6-4, 0, 11, 3x', '3-6'],
  ['9-99999999999', '9-10'],
  ['3--9, 4-, -3, 1-2-3, 2 -- 2, 0--1', ''],
])('of ten pages, "%s" chooses "%s"', (text, expected) => {
  const ranges = toPageRanges(parsePageSelection(text, 10))
  // A single page prints as a pair too, such as 2-2.
  expect(ranges.map((range) => range.join('-')).join(' ')).toBe(expected)
})

// Of openai's three models one is blank and one a duplicate, while grok lists none and gets the
// three common ones.
test("the plugin's services follow the default ones that are not switched off", () => {
  const services = normalizePdfTranslateServiceList({
    serviceList: [{ provider: 'openai', models: ['gpt-4o', ' ', 'gpt-4o'] }, { provider: 'grok' }],
    serviceEnabledMap: { google: false },
  })
  expect(services.map(({ name, models }) => `${name} ${models.length}`)).toEqual([
    'Bing 0',
    'openai 1',
    'grok 3',
  ])
  // No service has the model 'gone', so each resolved service falls back to its first model.
  const usedElsewhere = { serviceId: 'grok', modelId: 'gone' }
  const resolve = (serviceId?: string) => resolvePdfService(services, { serviceId }, usedElsewhere)
  expect(resolve()).toEqual({ serviceId: 'grok', modelId: 'grok-beta' })
  expect(resolve('openai')).toEqual({ serviceId: 'openai', modelId: 'gpt-4o' })
  expect(resolve('google'), 'a chosen service that is gone').toBeUndefined()

  // With both defaults off, only a restored service is left, and that one has to be chosen
  // explicitly.
  const restored = normalizePdfTranslateServiceList({
    serviceList: [{ provider: 'theirs', isRestored: true }],
    serviceEnabledMap: { google: false, bing: false },
  })
  expect(resolvePdfService(restored, undefined)).toBeUndefined()
  expect(resolvePdfService(restored, { serviceId: 'theirs' })).toMatchObject({ serviceId: 'theirs' })
})
