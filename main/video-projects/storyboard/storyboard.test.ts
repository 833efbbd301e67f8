/*
 * Checks the storyboard steps that work without a network or a model. Requested counts are turned
 * into scenes and seconds, and the two fallback builders get almost no material, to show that they
 * still deliver complete plans. The website fallback then serves as the substitute against which a
 * malformed model answer is normalized. The last test runs the choice of chat and image services
 * through its successes and its error messages.
 */
import { expect, test } from 'vitest'
import type { AgentService } from '../../../bridge/ai'
import type { KnowledgeBriefRequest } from '../../../bridge/video-projects'
import type { WebsiteContent } from '../website/website-content'
import { buildFallbackKnowledgeStoryboard } from './knowledge-storyboard'
import { normalizeStoryboardScenes } from './normalize-scenes'
import { clampSceneCount, sceneDurations, videoDurationSeconds } from './scene-timing'
import { resolveHyperframesChatService, resolveImageService } from './service-choice'
import { buildFallbackWebsiteStoryboard } from './website-storyboard'

/**
 * Has the shape of a failed fetch: the host as title, empty lists and the reason in `fetchError`.
 */
const emptyPage: WebsiteContent = {
  url: 'https://example.org/',
  title: 'example.org',
  description: '',
  text: '',
  headings: [],
  paragraphs: [],
  bullets: [],
  quotes: [],
  imageUrls: [],
  fetchedAt: '2026-05-09T08:30:00.000Z',
  fetchError: 'HTTP 404',
}
const fallbackOf = (sceneCount: number) =>
  buildFallbackWebsiteStoryboard(emptyPage.url, '', sceneCount, emptyPage)

// "8.6" rounds to 9 scenes of 7 seconds, which is 63. 40 is clamped to 12 scenes, or 84 seconds. 0
// and values that aren't numbers give the default of 5 scenes with 8 seconds each, and 1 is raised
// to 3 scenes of 9 seconds.
test.each([
  ['8.6', 9, 63],
  [40, 12, 84],
  [0, 5, 40],
  ['many', 5, 40],
  [undefined, 5, 40],
  [1, 3, 27],
])('%s scenes are %i', (requested, count, seconds) => {
  expect(clampSceneCount(requested)).toBe(count)
  expect(videoDurationSeconds(count)).toBe(seconds)
  // The scenes add up to one second less than the video, because the last one is shortened: three
  // scenes last 9 + 9 + 8 = 26 of 27 seconds.
  expect(sceneDurations(count).reduce((sum, duration) => sum + duration)).toBe(seconds - 1)
})

test('a page that gave nothing still has a storyboard of any length', () => {
  const ids = (count: number) => fallbackOf(count).scenes.map(({ id }) => id)
  // A short video keeps the first scenes, so the closing one is dropped.
  expect(ids(3)).toEqual(['hook', 'key-points', 'evidence'])
  // Additional scenes go before the closing one and are numbered by their position, hence 6 and 7.
  expect(ids(7)).toEqual(['hook', 'key-points', 'evidence', 'implications', 'point-6', 'point-7', 'wrap'])
  // The description and the second title come from `extractSourcePoints`, which supplies sentences
  // about the address even when the page is empty.
  expect(fallbackOf(5)).toMatchObject({
    fetchError: 'HTTP 404',
    sourceDescription: 'Source URL: https://example.org/',
    scenes: [{}, { title: 'The page at https://example.org/ is the source for this explainer.' }, {}, {}, {}],
  })
})

// The cases follow the precedence in `describeScope`. In the last one, the blank context isn't
// counted, which leaves the singular "source".
test.each<[Partial<KnowledgeBriefRequest>, string]>([
  [{ files: [{ fileId: 'a' }] }, 'Based on 1 selected source.'],
  [{ files: [{ fileId: 'a' }, { fileId: 'b' }] }, 'Based on 2 selected sources.'],
  [
    { retrievalHits: ['a', 'a', 'b'].map((fileId) => ({ fileId, text: 'x' })) },
    'Based on 3 retrieved excerpts from 2 sources.',
  ],
  [
    { documentContexts: [{ text: 'x' }, { text: ' ' }] },
    'Based on direct long-document context from 1 selected source.',
  ],
])('a brief names its sources: %j', (material, scope) => {
  expect(buildFallbackKnowledgeStoryboard({ query: 'Why?', ...material }, 5).sourceDescription).toBe(scope)
})

test('hits are named by their document and place', () => {
  const hits = [{ fileId: 'a', locator: 'page 3', text: 'Cool.' }]
  const { scenes } = buildFallbackKnowledgeStoryboard({ query: 'Why?', retrievalHits: hits }, 5)
  // The same hit without a file name is called "Source" in the main answer, but by its file id in
  // the source map.
  expect([scenes[1]?.detail, scenes[3]?.detail]).toEqual(['Source · page 3: Cool.', 'a · page 3'])
})

test("a model's scenes are brought into shape, whatever they hold", () => {
  const { scenes: fallback } = fallbackOf(5)
  // The emoji counts as two characters, so the trimmed title has 93 and exceeds the limit of 92.
  // Cutting to 91 and adding the ellipsis gives exactly 92.
  const answer = {
    scenes: [
      {
        id: 'Intro Scene!',
        title: ` ${'x'.repeat(91)}😀 `,
        bullets: ['Fast', null, 'Local'],
        durationSeconds: 30,
      },
      null,
      { title: { text: 'no' }, voiceover: 7, detail: '', bullets: [] },
      { narration: 'Spoken' },
    ],
  }
  // Four entries are enough to keep the answer although six scenes were requested. The fourth
  // still lasts 8 seconds, since only the sixth would be shortened. The `null` entry borrows its
  // texts from the second fallback scene, while the empty `bullets` keep the third scene's detail
  // empty.
  expect(normalizeStoryboardScenes(answer, fallback, 6)).toMatchObject([
    { id: 'intro-scene-', title: `${'x'.repeat(91)}…`, detail: 'Fast\n\nLocal', durationSeconds: 8 },
    { id: 'scene-2', title: fallback[1]?.title, detail: fallback[1]?.detail },
    { id: 'scene-3', title: fallback[2]?.title, voiceover: '7', detail: '' },
    { id: 'scene-4', voiceover: 'Spoken', durationSeconds: 8 },
  ])
  // Two entries are below the minimum, so the whole fallback returns, with unchanged timing
  // because the count is also 5.
  expect(normalizeStoryboardScenes({ scenes: [{}, {}] }, fallback, 5)).toEqual(fallback)
})

test('a service is chosen by its id, or the error says why it cannot be used', () => {
  // Only one of the two models can draw, so the chat and image rules pick different models from
  // the same service.
  const service = (id: string, more: Partial<AgentService> = {}) =>
    ({
      id,
      name: id.toUpperCase(),
      apiKey: 'k',
      needApiKey: true,
      available: true,
      supportsProvider: true,
      sdkBaseURL: 'https://a/v1',
      imageBaseURL: '',
      models: [
        { id: 'chat', type: 'chat' },
        { id: 'draw', type: 'chat', supportsImageGeneration: true },
      ],
      ...more,
    }) as AgentService
  const services = [
    service('off', { available: false }),
    service('a'),
    service('b', { imageBaseURL: 'https://i' }),
  ]
  // The first service in the list is skipped because it is switched off.
  expect(resolveHyperframesChatService(services)).toMatchObject({ service: { id: 'a' }, modelId: 'chat' })
  // The id is trimmed before the search, and the service's own image address wins over its general
  // one.
  expect(resolveImageService(services, ' b ')).toMatchObject({ modelId: 'draw', endpoint: 'https://i' })
  expect(() => resolveHyperframesChatService(services, 'off')).toThrow(
    'Service "OFF" is currently unavailable.',
  )
  expect(() => resolveImageService(services, 'a', 'chat')).toThrow(
    'Image model "chat" is currently unavailable for service "A".',
  )
  expect(() => resolveHyperframesChatService([])).toThrow('No available AI service.')
})
