// From a website or a question to a video, with the real tool, browser and voices.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { shareApp } from '../app'
import { startFileServer } from '../plugins/file-server'
import { startChatService } from '../stand-ins/start-chat-service'
import { HOSTILE } from '../stand-ins/videos.mjs'
import { request, shortenScenes, watchTasks, writeWebsite } from '../video-projects'
import { headlessBrowser } from '../video-tool'

/**
 * One app serves all tests of this file, so they build on each other: the first expects that the
 * video tool is not installed yet.
 */
const app = shareApp({ builtinPlugins: 'real' })
const service = await startChatService()
const siteFolder = mkdtempSync(join(tmpdir(), 'sivu-site-'))
const site = await startFileServer(siteFolder)
afterAll(() => {
  service.stop()
  site.stop()
  rmSync(siteFolder, { recursive: true })
})

const KEY = 'sk-4711'
beforeAll(() =>
  app().page.evaluate(
    ([sdkBaseURL, apiKey]) => {
      // Both can draw according to their settings. The tests choose `picture` for success and
      // `picture-denied` for an error that repeats the key.
      const drawing = ['picture', 'picture-denied'].map((id) => ({ id, supportsImageGeneration: true }))
      const models = [{ id: 'storyboard' }, { id: 'hostile' }, ...drawing]
      return SIVU.agent.createService({ id: 'own', name: 'Own', apiKey, sdkBaseURL, models })
    },
    [service.url, KEY] as const,
  ),
)

test('a project is made from a question without the video tool, and passes the check of the tool', async () => {
  expect(await request(app(), 'hyperframes-runtime:get-status')).toMatchObject({ installed: false })
  const text = '有成年大树的街道最多凉快六摄氏度。'
  const { name, previewPath, projectPath } = await request(
    app(),
    'hyperframes:create-knowledge-brief-project',
    {
      query: '为什么城市里的行道树能让街道变凉？',
      documentContexts: [{ fileId: 'a', fileName: 'Trees.pdf', text }],
      retrievalHits: [{ fileId: 'a', fileName: 'Trees.pdf', locator: 'page 3', text }],
    },
  )
  // The name keeps the Chinese characters, drops the full-width question mark and goes on after a
  // hyphen.
  expect(name).toMatch(/^为什么城市里的行道树能让街道变凉-2/)
  expect(readFileSync(previewPath, 'utf8')).toContain(`<blockquote>${text}`)

  await request(app(), 'hyperframes-runtime:install')
  // Watching begins after the installation, so the first event recorded is the start of the check.
  const events = await watchTasks(app())
  const command = 'check'
  const { taskId } = await request(app(), 'hyperframes:run-project-command', { projectPath, command })
  const [start, ...more] = await events()
  const message = 'hyperframes lint && hyperframes validate && hyperframes inspect'
  expect(start).toEqual({ type: 'start', taskId, command, message })
  // Code 0 stands for all three commands, because `&&` stops at the first that fails.
  expect(more.at(-1)).toEqual({ type: 'complete', taskId, command, code: 0, signal: null })
})

test('the example of the documentation runs', async () => {
  const page = readFileSync('docs/video-projects.md', 'utf8')
  const example = /```js\n([\s\S]*?)```/.exec(page)?.[1]
  // The wrapper allows `await` in the example, and `evaluate` waits for its promise, so an error
  // in the example fails the test.
  await app().page.evaluate(`(async () => { ${example} })()`)
})

test("a page can show the plugins' settings", async () => {
  await app().page.evaluate(() => hostChannel.send('hyperframes:open-plugin-panel'))
  await app().page.getByRole('dialog').getByText('Voices of this computer').waitFor()
  await app().page.keyboard.press('Escape')
})

test('a website becomes a narrated, illustrated video', async () => {
  await writeWebsite(siteFolder)
  await request(app(), 'hyperframes-runtime:install')

  const project = await request(app(), 'hyperframes:create-website-video-project', {
    url: site.url,
    sceneCount: 3,
    serviceId: 'own',
    modelId: 'storyboard',
    imageServiceId: 'own',
    imageModelId: 'picture',
    enableNarration: true,
    ttsPluginId: 'SystemVoices',
    ttsLanguage: 'en-US',
  })
  expect(project).toMatchObject({ sourceTitle: 'Trees in the city', aiUsed: true })
  // A project is also made when one of these steps fails, so success alone would not show that
  // they all worked.
  for (const error of ['fetchError', 'captureError', 'aiError', 'imageError', 'narrationError']) {
    expect(project).not.toHaveProperty(error)
  }
  expect(project.imageAssets.map(({ relativePath }) => relativePath)).toEqual([
    'assets/source-images/source-02.png', // The first picture is an SVG with a wrong extension, which browsers do not draw.
    'assets/generated-images/scene-02.png',
    'assets/generated-images/scene-03.png',
  ])
  const { projectPath, outputPath } = project

  const preview = await request(app(), 'hyperframes:open-preview', projectPath)
  await expectToPlay(preview.url)

  // Done before the render, and the times checked below fit the shortened scenes.
  shortenScenes(project)
  const render = { projectPath, command: 'render' } as const
  expect(await request(app(), 'hyperframes:run-project-command', render)).toMatchObject({ outputPath })

  // Prints one line for each stream without a section name. The sound has no width or height, so
  // its line is just `aac`.
  const probe = ['-v', 'error', '-show_entries', 'stream=codec_name,width,height', '-of', 'csv=p=0']
  expect(
    String(execFileSync('ffprobe', [...probe, outputPath]))
      .trim()
      .split('\n'),
  ).toEqual(['h264,1920,1080', 'aac'])
  const frameAt = (second: number) => {
    const path = join(projectPath, `at-${second}.png`)
    // `-ss` before `-i` seeks in the input, and a single frame from there is written as a picture.
    execFileSync('ffmpeg', ['-v', 'error', '-ss', String(second), '-i', outputPath, '-frames:v', '1', path])
    return path
  }
  const textAt = async (second: number) => {
    const result = await app().page.evaluate((path) => SIVU.app.ocr(path), frameAt(second))
    // Text recognition may split words and lines differently, so all white space is dropped:
    // "Trees cool cities" becomes "Treescoolcities". A falsy result counts as no text.
    return (result || { textInfo: '' }).textInfo.replace(/\s/g, '')
  }
  expect(await textAt(0.9)).toContain('Treescoolcities')
  // The headline is not there yet at 0.1 seconds but is at 0.9, so the video really moves and is
  // not a row of still pictures.
  expect(await textAt(0.1)).not.toContain('Treescoolcities')
  expect(await textAt(2.9)).toContain('Rootsholdwater')
})

test('texts of a hostile site and a hostile model are escaped, and a key in an error message is not stored', async () => {
  // The title and heading carry the text as raw markup. In the paragraph each `<` is escaped, so
  // reading the page turns it back into literal tags, which the project must escape again.
  const page = `<title>${HOSTILE}</title><h1>${HOSTILE}</h1><p>${HOSTILE.replaceAll('<', '&lt;').repeat(3)}</p>`
  writeFileSync(join(siteFolder, 'hostile.html'), page)
  // Compared after the project is made: the template and plugin names that start with `../` must
  // not create anything beside the usual folders.
  const folders = readdirSync(app().userData)
  await request(app(), 'hyperframes-runtime:install')
  const project = await request(app(), 'hyperframes:create-website-video-project', {
    url: `${site.url}/hostile.html?"><script>`,
    stylePrompt: HOSTILE,
    templateId: '../blank',
    sceneCount: 4,
    serviceId: 'own',
    modelId: 'hostile',
    imageServiceId: 'own',
    imageModelId: 'picture-denied',
    enableNarration: true,
    ttsPluginId: '../Missing',
  })
  // The unknown template falls back to the website one. The failed pictures and voices are only
  // reported, and the key in the service's message is replaced by `***`.
  expect(project).toMatchObject({
    templateId: 'sivu-website',
    aiUsed: true,
    imageError: expect.stringContaining('Incorrect API key: ***'),
    narrationError: 'Plugin not installed',
  })
  expect(readdirSync(app().userData)).toEqual(folders)
  const files = readdirSync(project.projectPath, { recursive: true, withFileTypes: true })
  for (const file of files.filter((entry) => entry.isFile())) {
    // Searches the raw bytes, so pictures and other binary files are covered too. The file name
    // appears in the message on failure.
    expect(readFileSync(join(file.parentPath, file.name)).includes(KEY), file.name).toBe(false)
  }

  const browser = await chromium.launch(headlessBrowser)
  onTestFinished(() => browser.close())
  const composition = await browser.newPage()
  // A real browser parses the result. A text that broke out of its element would change the title,
  // the number of scenes or the heading.
  await composition.goto(pathToFileURL(project.previewPath).href)
  expect(await composition.title()).toBe('Sivu Hyperframes Website Video')
  expect(await composition.locator('.scene').count()).toBe(4)
  expect(await composition.locator('h2').first().textContent()).toMatch(/^"><script>/)
})

test('a project is also made from an unreachable site, and names the errors', async () => {
  await request(app(), 'hyperframes-runtime:install')
  // Nothing is expected to listen on port 1, so the connection is refused at once. The fetch and
  // the browser's capture each report this in their own words.
  const url = 'http://127.0.0.1:1/'
  const project = await request(app(), 'hyperframes:create-website-video-project', { url })
  expect(project).toMatchObject({
    sourceTitle: '127.0.0.1',
    fetchError: expect.stringContaining('ECONNREFUSED'),
    captureError: expect.stringContaining('ERR_'),
  })
  const brief = JSON.parse(readFileSync(project.briefPath, 'utf8'))
  // The brief on disk keeps the same errors as the answer, so they can still be read later.
  expect(brief).toMatchObject({ fetchError: project.fetchError, captureError: project.captureError })
  expect(readFileSync(project.previewPath, 'utf8')).toContain('<h2>127.0.0.1</h2>')
})

/** Presses "Play" on the page of the tool, and waits until the video plays. */
async function expectToPlay(url: string) {
  const browser = await chromium.launch(headlessBrowser)
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  await page.goto(url)
  // The tool may load the frame of the composition twice, so the current frame is looked up each time.
  const time = () =>
    page
      .frames()
      .find((frame) => frame.url().includes('/preview'))
      ?.evaluate(() => globalThis.__timelines?.main.time())
      .catch(() => undefined)
  const play = page.getByRole('button', { name: 'Play', exact: true })
  const playOn = async () => {
    if (await play.isVisible()) await play.click() // A press before the second load has no effect.
    return time()
  }
  // Each round presses "Play" if it is still shown and reads the time. Only a time above 0.5 ends
  // the wait, so a timeline that stands at its start does not pass.
  await expect.poll(playOn, LOADING).toBeGreaterThan(0.5)
}

/** The machine may be busy. */
const LOADING = { timeout: 60_000, interval: 1500 }

declare global {
  // It must be `var`: `let` and `const` do not become properties of `globalThis`. It is undefined
  // until the composition has set it.
  var __timelines: { main: { time(): number } } | undefined
}
