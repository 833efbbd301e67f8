// The templates of a video, with the longest texts that they take.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { range } from 'es-toolkit'
import { type Browser, chromium } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildCompositionHtml } from '../../main/video-projects/composition/composition-page'
import { supportedTemplateIds, type TemplateId } from '../../main/video-projects/composition/templates'
import { copyVendorFiles } from '../../main/video-projects/composition/vendor-files'
import type { Storyboard } from '../../main/video-projects/storyboard/storyboard'
import { headlessBrowser, runTool, unpackTool } from '../video-tool'

/**
 * Builds a video page for each supported template from overlong texts and looks for faults in a
 * real browser. A storyboard is written out as a project folder, the page is opened from disk, and
 * the faults come back as a list of strings that must be empty. One part of the check runs in Node
 * and listens to the page's requests and errors, the other runs inside the page and measures the
 * texts. The browser and the unpacked tool are shared by the tests and are ready before the first
 * one starts.
 */
const folder = mkdtempSync(join(tmpdir(), 'sivu-video-templates-'))
const tool = join(folder, 'tool')
let browser: Browser
beforeAll(async () => {
  unpackTool(tool)
  browser = await chromium.launch(headlessBrowser)
})
afterAll(async () => {
  await browser.close()
  rmSync(folder, { recursive: true })
})

/**
 * The English text has 70 × 5 = 350 characters with spaces to break at, the Chinese one 25 × 10 =
 * 250 without any space.
 */
const ENGLISH = 'Internationally comparable measurements of neighbourhood temperatures '.repeat(5)
const CHINESE = '成年大树能让整条街道在最炎热的下午明显变得更加凉爽'.repeat(10)

/** Returns six scenes in alternating languages, which is enough to draw every component. */
function longStoryboard(languages: string[]): Storyboard {
  // With two languages, scenes 0, 2 and 4 take the first and scenes 1, 3 and 5 the second, so
  // swapping the order gives each scene the other text.
  const textOf = (index: number) => languages[index % languages.length] ?? ''
  const [first = '', second = ''] = languages
  return {
    sourceUrl: `https://example.org/${'a-long-address/'.repeat(20)}`,
    sourceTitle: first,
    sourceDescription: second,
    fetchedAt: '',
    durationSeconds: 48,
    format: '16:9',
    scenes: range(6).map((index) => ({
      id: `${index}`,
      durationSeconds: 8,
      title: textOf(index),
      voiceover: textOf(index),
      visual: textOf(index).slice(0, 180),
      detail: range(4)
        .map(() => textOf(index))
        .join('\n'),
    })),
    stylePrompt: '',
    source: {} as Storyboard['source'],
  }
}

/**
 * The folder must not exist yet, or mkdirSync throws, so a pair of template and name can be used
 * once. Different names also keep the concurrent tests apart.
 */
async function writeProject(templateId: TemplateId, name: string, storyboard: Storyboard): Promise<string> {
  const project = join(folder, `${templateId}-${name}`)
  mkdirSync(project)
  writeFileSync(join(project, 'hyperframes.json'), '{}')
  const composition = { templateId, url: storyboard.sourceUrl }
  writeFileSync(join(project, 'index.html'), buildCompositionHtml(composition, storyboard))
  await copyVendorFiles(project, templateId)
  return project
}

test.concurrent.each(supportedTemplateIds)(
  'the template %s shows long texts completely, and loads nothing from outside',
  async (id) => {
    const project = await writeProject(id, 'english-first', longStoryboard([ENGLISH, CHINESE]))
    expect(await faultsOf(project)).toEqual([])
    expect(
      await faultsOf(await writeProject(id, 'chinese-first', longStoryboard([CHINESE, ENGLISH]))),
    ).toEqual([])
    // The tool's own inspection must pass too. Its output is given as the message, so a failure
    // shows what it found.
    const { code, output } = await runTool(tool, ['inspect'], project)
    expect(code, output).toBe(0)
  },
)

/**
 * The listeners are attached before the page is opened, because requests and errors during loading
 * would otherwise be missed. Scripts and fonts must come from the project folder, since any other
 * address counts as a fault.
 */
async function faultsOf(project: string): Promise<string[]> {
  const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } })
  const faults: string[] = []
  page.on('pageerror', ({ message }) => faults.push(message))
  page.on('requestfailed', (request) => faults.push(`failed: ${request.url()}`))
  page.on('request', (request) => {
    if (!request.url().startsWith(pathToFileURL(project).href)) faults.push(`outside: ${request.url()}`)
  })
  await page.goto(pathToFileURL(join(project, 'index.html')).href, { timeout: 0 }) // The test has a limit of its own.
  // The function is sent to the page as source text, so it can use its own variables and the
  // page's globals, but nothing else from this module.
  faults.push(...(await page.evaluate(findTextFaults)))
  await page.close()
  return faults
}

/**
 * Tells the compiler about a global of the page and creates nothing itself.
 */
declare const __timelines: { main: { duration(): number; seek(second: number): void } }

/** Runs in the page. Returns texts that are cut off or overlap, after the animations of their scene. */
async function findTextFaults(): Promise<string[]> {
  await document.fonts.ready
  const faults: string[] = []
  const describe = (box: Element) => `${box.closest('.scene')?.id} ${box.className || box.tagName}`
  for (const [index, scene] of document.querySelectorAll('.scene').entries()) {
    // Goes to the middle of the scene, which lasts 8 seconds: scene 2 runs from 16 to 24, and 2 *
    // 8 + 4 is 20. Keep the 8 equal to the duration in the storyboard.
    __timelines.main.seek(index * 8 + 4)
    const texts = [...scene.querySelectorAll<HTMLElement>('h2, p, blockquote, span, strong, b')]
    for (const box of texts) {
      // These sizes are rounded to whole pixels, so a difference of one pixel is no fault.
      if (box.scrollHeight > box.clientHeight + 1 || box.scrollWidth > box.clientWidth + 1) {
        faults.push(`${describe(box)} is cut`)
      }
    }
    const areas = texts.map((text) => {
      // A range measures the words themselves. The boxes around them may overlap in their empty
      // parts without harm.
      const words = document.createRange()
      words.selectNodeContents(text)
      return { text, area: words.getBoundingClientRect() }
    })
    for (const [position, { text, area }] of areas.entries()) {
      // Starting after the current position compares each pair once and no text with itself.
      for (const other of areas.slice(position + 1)) {
        // The overlap is negative when there is a gap. Words from 100 to 300 and from 298 to 500
        // share 2 pixels, which is still accepted; a fault needs more than 2 in both directions.
        const width = Math.min(area.right, other.area.right) - Math.max(area.left, other.area.left)
        const height = Math.min(area.bottom, other.area.bottom) - Math.max(area.top, other.area.top)
        if (width > 2 && height > 2) faults.push(`${describe(text)} lies on ${describe(other.text)}`)
      }
    }
  }
  return faults
}
