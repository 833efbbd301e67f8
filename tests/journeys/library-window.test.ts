// What the library shows has its place at every size of the window.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { shareApp } from '../app'
import { dropFiles } from '../drop-files'
import { fixturePdf } from '../pdf-library'

const sources = mkdtempSync(join(tmpdir(), 'sivu-window-'))
afterAll(() => rmSync(sources, { recursive: true }))
const source = (name: string, content: string) => {
  writeFileSync(join(sources, name), content)
  return join(sources, name)
}

const LONG_TITLE = 'How lighthouses got their lenses, and why the sea had been dark before'
const app = shareApp({
  documents: Array.from({ length: 60 }, (_, index) => ({ ...fixturePdf('geometry'), name: `Book ${index}` })),
  dialogs: [source('Long.md', `# ${LONG_TITLE}`)],
})

const boxOf = async (element: Locator) => {
  const box = await element.boundingBox()
  if (!box) throw new Error(`${element} is not shown`)
  return box
}

test('a large window is filled with cards, and the chosen tab above them has its bar', async () => {
  const { page } = app()
  await page.setViewportSize({ width: 2560, height: 1440 })
  await page.getByRole('article').filter({ hasText: 'Book 33' }).waitFor()

  await page.setViewportSize({ width: 1200, height: 800 })
  const tab = page.getByRole('tab', { name: 'Media' })
  await tab.click()
  const barWidth = () =>
    tab.evaluate((tab) => Number.parseFloat(getComputedStyle(tab.parentElement as Element, '::after').width))
  const { width } = await boxOf(tab)
  await expect.poll(async () => Math.abs((await barWidth()) - width)).toBeLessThan(10)
  await page.getByRole('tab', { name: 'Documents' }).click()
})

test('a failed import never lies over the field for a question', async () => {
  const { page } = app()
  await page.getByRole('link', { name: 'Home' }).click()
  await dropFiles(page.getByRole('article').first(), [source('program.exe', '')])
  const panel = page.getByRole('region', { name: 'Import failed' })
  await panel.waitFor()
  await page.getByRole('link', { name: 'Chat' }).click()
  for (const width of [1200, 900, 800]) {
    await page.setViewportSize({ width, height: 600 })
    const field = await boxOf(page.getByRole('textbox', { name: 'Enter your question...' }))
    const { x, y, width: panelWidth, height } = await boxOf(panel)
    expect(x + panelWidth <= field.x || y + height <= field.y, `${width} px`).toBe(true)
  }
  await panel.getByRole('button', { name: 'Close' }).click()
  await page.setViewportSize({ width: 1200, height: 800 })
})

test('the lines of a long title stand apart on the cover of a text file', async () => {
  const { page, userData, readJson } = app()
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Import Document' }).click()
  const cover = () => {
    const [newest] = readJson.call(app(), 'Sivu.library/file.json') as LibraryFileRecord[]
    return newest?.name === 'Long' ? newest.coverUrl : undefined
  }
  await expect.poll(cover).toBeTruthy()
  // One pixel for each line of the picture: white where nothing is written.
  const path = join(userData, 'Sivu.library', cover() ?? '')
  const args = ['-v', 'error', '-i', path, '-vf', 'scale=1:ih:flags=area,format=gray', '-f', 'rawvideo', '-']
  const rows = [...execFileSync('ffmpeg', args)].map((shade) => (shade < 250 ? '#' : ' ')).join('')
  expect(rows.trim().split(/ +/).length).toBeGreaterThan(3)
})
