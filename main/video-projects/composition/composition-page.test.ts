/*
 * Checks composition pages from the order of their scenes down to the second at which an animation
 * starts. Three tests build a whole page from small made-up scenes and examine it, parsed into a
 * document or, for the timeline, as plain text. The other two call the functions that pick a
 * component and cut its points. The templates are the real ones, so a change to their component
 * names, title motions or limits can require new expected values here.
 */
import { range } from 'es-toolkit'
import { parseHTML } from 'linkedom'
import { expect, test } from 'vitest'
import type { Storyboard, StoryboardScene } from '../storyboard/storyboard'
import { buildCompositionHtml } from './composition-page'
import { pickSceneComponent, sceneBulletPoints } from './scene-component'
import { supportedTemplateIds, type TemplateId, templateOf } from './templates'

const scene = (more: Partial<StoryboardScene> = {}): StoryboardScene => ({
  id: 'a',
  durationSeconds: 8,
  title: 'Title',
  voiceover: 'Text',
  visual: 'Street',
  detail: 'One\n\nTwo',
  ...more,
})

function build(scenes: StoryboardScene[], templateId: TemplateId = 'sivu-website', title = 'Trees') {
  const storyboard = { sourceTitle: title, sourceDescription: title, scenes } as Storyboard
  const page = buildCompositionHtml({ templateId, url: 'https://example.org/' }, storyboard)
  return { page, document: parseHTML(page).document }
}

test('scenes and their sounds follow one another on tracks of their own', () => {
  const scenes = [8, 8, 8, 8, 7].map((durationSeconds, index) =>
    scene({ durationSeconds, ...(index === 2 && { audioPath: 'assets/narration/a.wav' }) }),
  )
  const { document } = build(scenes)
  const valuesOf = (selector: string, name: string) =>
    [...document.querySelectorAll(selector)].map((element) => element.getAttribute(name))
  expect(valuesOf('section', 'data-start')).toEqual(['0', '8', '16', '24', '32'])
  expect(valuesOf('#root', 'data-duration')).toEqual(['39'])
  expect(document.querySelector('audio')?.outerHTML).toBe(
    '<audio id="scene-3-audio" data-start="16" data-duration="8" data-track-index="8" src="assets/narration/a.wav" data-volume="1"></audio>',
  )
})

test('whatever a text holds, it stays text', () => {
  // The text would close an attribute, a script or a style, and holds patterns that
  // `String.replace` would expand. It has 48 characters, just the title limit of a compact cover,
  // so the heading below can be compared with the whole text.
  const hostile = `"><script>alert(1)</script></style> $& $' \`\${x}\``
  const all = { title: hostile, voiceover: hostile, visual: hostile, detail: hostile, stat: hostile }
  const image = { imagePath: `a" onerror="x`, imageSource: hostile as 'website' }
  // Odd places get the picture. For even ones `index % 2` is 0, and spreading 0 adds nothing.
  const scenes = range(6).map((index) => scene({ ...all, ...(index % 2 && image) }))
  for (const id of supportedTemplateIds) {
    const { document } = build(scenes, id, hostile)
    // The two are the animation library and the page's own script.
    expect(document.querySelectorAll('script')).toHaveLength(2)
    expect(document.querySelectorAll('[onerror]')).toHaveLength(0)
    expect(document.querySelector('h2')?.textContent).toBe(hostile)
  }
})

test('a scene gets its component by its place, its words and its picture', () => {
  const pick = (id: TemplateId, index: number, count: number, more?: Partial<StoryboardScene>) =>
    pickSceneComponent(templateOf(id), index, count, scene(more)).name
  expect(range(5).map((index) => pick('zentrice', index, 5))).toEqual([
    'zentricePoster',
    'zentriceRail',
    'zentriceCatalog',
    'zentriceStatement',
    'zentriceClose',
  ])
  // The middle scenes begin at index 1, where the remainder 1 picks the second component, so the
  // expected list starts with media.
  expect(range(1, 11).map((index) => pick('blank', index, 12))).toEqual(
    range(10).map((index) => ['media', 'evidence', 'quote'][index % 3]),
  )
  expect(pick('blank', 2, 5, { imagePath: 'a.png' })).toBe('media')
  // Words that point to a source win over a picture.
  expect(pick('blank', 2, 5, { imagePath: 'a.png', visual: 'A citation' })).toBe('quote')
})

test('a component takes as many points as it can show', () => {
  const detail = range(6)
    .map((index) => `Point ${index}`)
    .join('\n')
  const counts = ['sivu-website', 'play-mode'].map((id) =>
    templateOf(id as TemplateId).components.map((component) => sceneBulletPoints(component, detail).length),
  )
  expect(counts).toEqual([
    [4, 4, 4, 2, 2],
    [4, 4, 4, 3, 3],
  ])
  // Blank lines are dropped first, which leaves none and brings in the replacement text.
  expect(sceneBulletPoints(templateOf('blank').components[0], ' \n')).toEqual(['Source point'])
})

test("each animation starts at its scene's second plus its own offset", () => {
  const { page } = build([scene({ durationSeconds: 1 }), scene(), scene()], 'kinetic-type')
  expect(page).toContain(
    'tl.from("#scene-1 h2", { opacity: 0, x: 0, y: 52, scale: 1.18, rotation: -2, duration: 0.38, ease: "power4.out" }, 0.16);',
  )
  // The second scene starts at 1, after the first one's single second, and `typeStep` adds 0.36.
  expect(page).toContain('ease: "steps(5)" }, 1.36);')
})
