// Taking the text to read aloud from documents and files.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../bridge/records'
import { startApp } from '../app'
import { makeBook } from '../books/make-book'
import { fixturePdf, writeLibrary } from '../pdf-library'
import { newFolder } from '../plugins/plugin-page'

/**
 * There is room for one digit only, so the seconds must be from 0 to 9.
 */
const stamp = (seconds: number) => `00:00:0${seconds},000`
/**
 * Each piece lasts one second: a start of 1 gives 00:00:01,000 to 00:00:02,000.
 */
const said = (text: string, from: number) => ({
  timestamps: { from: stamp(from), to: stamp(from + 1) },
  text,
})

/** Adds a converted scan, a transcribed video and a Markdown file to the library. */
function writeOtherKinds(userData: string) {
  const library = join(userData, 'Sivu.library')
  // A string is written as it is, and everything else as JSON.
  const write = (path: string, content: unknown) => {
    mkdirSync(dirname(join(library, path)), { recursive: true })
    writeFileSync(join(library, path), typeof content === 'string' ? content : JSON.stringify(content))
  }
  write('/pdf/scan/list.json', [
    { type: 'text', text: 'Read from the scan.' },
    { type: 'list', list_items: ['First', 'Second'] },
  ])
  write('/media/talk/talk.mp4', 'a video')
  // The first two pieces follow each other directly, while the third starts three seconds after
  // the second ends. The test expects the first two joined in one paragraph and the third in a
  // paragraph of its own.
  write('/media/talk/transcriptInfo.json', [
    said('Heard', 1),
    said('in the video.', 2),
    said('Then more.', 6),
  ])
  write('/md/notes/notes.md', '# Notes\n\nAs imported.')
  const file = join(library, 'file.json')
  const records = JSON.parse(readFileSync(file, 'utf8')) as LibraryFileRecord[]
  // The first record serves as a pattern for the added ones, so it must exist: the library has to
  // be written before this is called.
  const [paper] = records
  const added = [
    { fileId: 'talk', name: 'talk', classify: 'media', ext: '.mp4', path: '/media/talk/talk.mp4' },
    { fileId: 'notes', name: 'notes', classify: 'md', ext: '.md', path: '/md/notes/notes.md' },
  ]
  // Only the scan gets a converted text, so the paper next to it is still read from its PDF.
  const converted = records.map((record) =>
    record.fileId === 'scan' ? { ...record, parseData: { contentPath: '/pdf/scan/list.json' } } : record,
  )
  // The own fields of an added record come last and replace those of the pattern.
  writeFileSync(file, JSON.stringify([...converted, ...added.map((record) => ({ ...paper, ...record }))]))
}

test('documents of every kind are dropped on the page, and a converted scan gives its converted text', async () => {
  const userData = newFolder()
  writeLibrary(userData, [
    fixturePdf('paper'),
    fixturePdf('scan'),
    { name: 'book', epub: await makeBook({ chapters: ['<p>Called a whale.</p>'] }) },
  ])
  // Both steps change the library on disk, so they come before the app starts and reads it.
  writeOtherKinds(userData)
  const { page } = await startApp({ userData, builtinPlugins: 'real' })
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
  const text = page.getByRole('textbox', { name: 'Text to read aloud' })
  const drop = async (name: string) => {
    await page.getByRole('treeitem', { name }).dragTo(text)
    // The file name follows the dropped document and differs at each drop, so the change shows
    // that this import has arrived and the text is not that of the one before.
    await expect.poll(() => page.getByRole('textbox', { name: 'File Name' }).inputValue()).toBe(name)
    return (await text.locator('.cm-line').allTextContents()).join('\n')
  }
  expect(await drop('paper')).toContain('On Following References')
  expect(await drop('scan')).toBe('Read from the scan.\n\nFirst\nSecond')
  expect(await drop('book')).toContain('Called a whale.')
  expect(await drop('talk')).toBe('Heard in the video.\n\nThen more.')
  expect(await drop('notes')).toBe('# Notes\n\nAs imported.')
})

test('a file of 10 MB is searched, and all its paragraphs get another speaker', async () => {
  const line = 'It is a hundred steps to the lamp room, and the keeper takes them twice a day.\n'
  // A line has 79 characters with its line break, so 132,731 of them fit, which makes 10,485,749
  // characters. The counts on the page are compared with these numbers.
  const lines = Math.floor((10 * 1024 * 1024) / line.length)
  const path = join(newFolder(), 'long.txt')
  writeFileSync(path, line.repeat(lines))
  const { page } = await startApp({ builtinPlugins: 'real' })
  await page.getByRole('button', { name: 'Text-to-Speech' }).click()
  await page.locator('input[type=file]').setInputFiles(path)
  await page.getByText(`Characters: ${(lines * line.length).toLocaleString('en')}`).waitFor()
  await page.keyboard.press('Control+f')
  // The word stands in the text in small letters and once in each line, so the search must ignore
  // case and find as many matches as there are lines.
  await page.keyboard.type('KEEPER')
  await page.getByText(`1/${lines}`).waitFor()
  // Going back from the first match leads round to the last one.
  await page.keyboard.press('Shift+Enter')
  await page.getByText(`${lines}/${lines}`).waitFor()

  await page.getByRole('switch', { name: 'Dubbing Mode' }).click()
  await page.getByRole('checkbox', { name: 'Select all paragraphs' }).check()
  await page.getByText(`${lines} selected`).waitFor()
  await page.getByRole('button', { name: 'Set as Role 2' }).click()
  const first = page.getByRole('article').first().getByRole('button', { name: 'Role 2', exact: true })
  // The button shows its state in this attribute, and changing so many paragraphs can take a
  // while, so it is polled.
  await expect.poll(() => first.getAttribute('aria-pressed')).toBe('true')
})
