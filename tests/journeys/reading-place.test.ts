// Opening a long text again.
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { dropFiles } from '../drop-files'
import { fixturePdf } from '../pdf-library'
import { newFolder } from '../plugins/plugin-page'
import { settledBox } from '../settled-box'

test('a Word file and a Markdown file open where they were left', async () => {
  const folder = newFolder()
  const [markdown, word] = ['Travels.md', 'Novel.docx'].map((name) => join(folder, name)) as [string, string]
  // Numbering starts at 0, and each paragraph has over 300 characters, so number 200 lies far
  // below the first screen.
  const text = Array.from({ length: 300 }, (_, number) => `Paragraph ${number}. ${'And on. '.repeat(40)}`)
  // Markdown needs the blank line to tell one paragraph from the next.
  writeFileSync(markdown, text.join('\n\n'))
  // Converting the same text gives both files the same paragraphs. Pandoc has to be installed.
  execFileSync('pandoc', [markdown, '-o', word])
  const { page } = await startApp({ documents: [fixturePdf('geometry')] })
  await dropFiles(page.getByRole('article').first(), [markdown, word])

  // The Markdown text is part of the page itself, while the Word file is shown in a frame.
  for (const [name, shown] of [
    ['Travels', page.getByRole('main')],
    ['Novel', page.frameLocator('iframe[title^="Novel"]')],
  ] as const) {
    const open = () => page.getByRole('treeitem', { name }).click()
    const paragraph = shown.getByText(/^Paragraph 200\./)
    await open()
    await paragraph.evaluate((element) => element.scrollIntoView({ block: 'center' }))
    const { y: top } = await settledBox(paragraph) // Blocks get their heights, and the place is stored.
    // The paragraph has to be below the top edge, or the comparison after reopening would say
    // little.
    expect(top).toBeGreaterThan(0)
    await page.keyboard.press('Control+w')
    // The old view must be gone, or the paragraph could be found in it instead of in the reopened
    // one.
    await paragraph.waitFor({ state: 'detached' })
    await open()
    // The place is restored some time after opening, so the distance is polled, with a tolerance
    // of 20 pixels.
    await expect.poll(async () => Math.abs((await settledBox(paragraph)).y - top)).toBeLessThan(20)
  }
}, 120_000)
