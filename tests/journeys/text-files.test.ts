// Editing and exporting Markdown files and other texts.
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { dropFiles } from '../drop-files'
import { fixturePdf } from '../pdf-library'
import { newFolder } from '../plugins/plugin-page'
import { storesOf } from '../window-stores'

/**
 * The stored file is compared with this text character by character at the end of the first test,
 * so changing it also changes what "The end." and the headings are looked up by.
 */
const SOURCE = '# Trip\n\n# Day one\n\nWe left **early**.\n\n## Packing\n\n- boots\n- a map\n\nThe end.\n'

const editor = (page: Page) => page.getByRole('main').getByLabel('Editor area, start typing to edit')
const card = (page: Page) => page.getByRole('article').filter({ hasText: 'My trip' })

/**
 * Draws a picture of 200 by 80 pixels in the page and hands it over in a made-up paste event, so
 * the system clipboard is not touched. The event goes to the focused element, so the caller must
 * put the cursor in the editor first. The width of 200 is what the tests later look for as proof
 * that the picture really loads.
 */
async function pastePicture(page: Page, name: string) {
  await page.evaluate(async (name) => {
    const canvas = new OffscreenCanvas(200, 80)
    canvas.getContext('2d')?.fillRect(0, 0, 200, 80)
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([await canvas.convertToBlob()], name, { type: 'image/png' }))
    // The event must bubble to reach handlers on outer elements, and must be cancelable for a
    // handler to be able to suppress the default paste.
    document.activeElement?.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, name)
  await editor(page).getByRole('img', { name: 'Preview' }).waitFor()
}

/** Returns the names in the archive. */
function unpack(zip: string, folder: string): string[] {
  // Both exports are unpacked into the same folder. They do not collide, because the entries of
  // the second one that are checked all start with "Work/".
  execFileSync('unzip', ['-q', zip, '-d', folder])
  // Lists one name per line in the order of the archive, which the comparisons rely on. Without
  // the trim, the last line break would add an empty name.
  return execFileSync('unzip', ['-Z1', zip], { encoding: 'utf8' }).trim().split('\n')
}

test('a Markdown file is exported with its last edit and its picture, alone and with its folder', async () => {
  const outside = newFolder()
  const [source, single, whole] = ['My trip.md', 'single.zip', 'whole.zip'].map((name) =>
    join(outside, name),
  ) as [string, string, string]
  writeFileSync(source, SOURCE)
  // The three documents share the same bytes and differ in name only. "one" and "two" are later
  // given the same name, and "gone" loses its file on disk.
  const documents = ['one', 'two', 'gone'].map((name) => ({ ...fixturePdf('geometry'), name }))
  // The dialogs are answered in this order: the first export goes to single.zip and the second to
  // whole.zip.
  const app = await startApp({ documents, dialogs: [single, whole] })
  const { page } = app
  await dropFiles(page.getByRole('article').first(), [source])
  await editor(page).getByRole('heading', { name: 'Day one', level: 1 }).waitFor()
  await editor(page).getByText('The end.').click()
  await page.keyboard.press('End')
  await pastePicture(page, 'shot (1).png')
  await page.keyboard.type('Last words')
  // The tab is closed right after the typing, with no wait in between, so finding "Last words" on
  // reopening shows that closing does not drop the latest edit.
  await page.keyboard.press('Control+w')
  await card(page).click()
  await editor(page).getByText('Last words').waitFor()
  // An image that has not loaded has a natural width of 0, so the width is polled and not read
  // once.
  await expect
    .poll(() =>
      editor(page)
        .getByRole('img', { name: 'Preview' })
        .evaluate((img: HTMLImageElement) => img.naturalWidth),
    )
    .toBe(200)

  // While the home page is shown, the key must not export the hidden file. That would use up the first dialog.
  await page.getByRole('link', { name: 'Home' }).click()
  // The card shows that the home page has replaced the editor. Without this wait the key could
  // still reach the open file.
  await card(page).waitFor()
  await page.keyboard.press('Control+s')
  await card(page).click()
  await editor(page).getByText('Last words').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' of all')
  // Pressed straight after typing, so the export has to contain the text " of all" as well.
  await page.keyboard.press('Control+s')
  await page.getByText('Exported', { exact: true }).waitFor()
  const unpacked = newFolder()
  // The picture keeps its own name at the end, with the space and the brackets. The pattern leaves
  // open what stands before it.
  expect(unpack(single, unpacked)).toEqual([
    'My trip.md',
    expect.stringMatching(/^images\/.*shot \(1\)\.png$/),
  ])
  expect(readFileSync(join(unpacked, 'My trip.md'), 'utf8')).toContain('Last words of all')

  // Runs in the page, directly on the stores: every file is moved into a new folder called "Work".
  // The path of the Markdown file is returned so that its stored copy can be read from disk at the
  // end.
  const storedPath = await (await storesOf(page)).evaluate(async ({ dataStore, workspaceStore }) => {
    await workspaceStore.addFolder()
    const folderId = workspaceStore.allFolderList[0]?.folderId ?? ''
    await workspaceStore.updateFolderName(folderId, 'Work')
    await dataStore.updateFileData(
      { folderId },
      dataStore.originFileData.map(({ fileId }) => fileId),
    )
    // Two files now have the same name in one folder, so the export has to tell them apart as
    // "paper.pdf" and "paper (2).pdf".
    await dataStore.updateFileData({ name: 'paper' }, ['one', 'two'])
    return dataStore.originFileData.find(({ classify }) => classify === 'md')?.path ?? ''
  })
  const library = join(app.userData, 'Sivu.library')
  // The library still lists this document, but its file is gone. The export must go on with the
  // others and name this one on the page.
  rmSync(join(library, 'pdf/gone/gone.pdf'))
  await page.getByRole('link', { name: 'Home' }).click()
  const folder = page.getByRole('treeitem', { name: 'Work' })
  await folder.hover()
  await folder.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Export Current Folder' }).click()
  await page.getByText('Work/gone.pdf').waitFor()
  // Pictures are left out here because their names are not fixed. The link to the picture is
  // followed separately below.
  expect(unpack(whole, unpacked).filter((name) => !name.includes('/images/'))).toEqual([
    'Work/My trip.md',
    'Work/paper.pdf',
    'Work/paper (2).pdf',
  ])
  expect(readFileSync(join(unpacked, 'Work/paper (2).pdf')).equals(fixturePdf('geometry').pdf)).toBe(true)
  // Another Markdown reader resolves the link to the picture, so the exported file is shown to
  // work outside the app too.
  const html = execFileSync('pandoc', ['-f', 'gfm', 'My trip.md'], {
    cwd: join(unpacked, 'Work'),
    encoding: 'utf8',
  })
  // The address is percent-encoded in the HTML, so "%20" has to become a space again before the
  // file is looked up. If there is no image, the name "none" makes the check below fail.
  const [, picture = 'none'] = /<img\s+src="([^"]+)"/.exec(html) ?? []
  expect(existsSync(join(unpacked, 'Work', decodeURIComponent(picture)))).toBe(true)
  // The copy in the library still has the imported text, although the edits were exported. Edits
  // are therefore not written into that file.
  expect(readFileSync(join(library, storedPath), 'utf8')).toBe(SOURCE)
})

test('a picture that was copied between notes and files stays when the first text is deleted', async () => {
  const documents = [{ name: 'Trip', text: 'The end.' }]
  const { page } = await startApp({ documents, args: ['sivu://new?title=First&content=Start'] })
  const notes = page.getByRole('navigation', { name: 'Notes' })
  // Gives a pair for each picture in the editor: the folder that its address points into, and its
  // width. An address that ends in "Trip/image.png" gives "Trip". It returns at once, with an
  // empty list if there is no picture yet, so callers poll it.
  const widths = () =>
    editor(page)
      .getByRole('img', { name: 'Preview' })
      .evaluateAll((all: HTMLImageElement[]) =>
        all.map(({ src, naturalWidth }) => [decodeURIComponent(src).split('/').at(-2), naturalWidth]),
      )
  // Copies the whole open text, goes to another one and pastes at its end. `place` is a pattern
  // for the folder in which the pasted picture must then be stored.
  const copyInto = async (place: string, goThere: () => Promise<void>) => {
    await page.keyboard.press('Control+a')
    await page.keyboard.press('Control+c')
    await goThere()
    // Waits until the editor itself has the focus, else the next keys would go to whatever had it
    // before.
    await editor(page).and(page.locator(':focus')).waitFor()
    await page.keyboard.press('Control+End')
    await page.keyboard.press('Control+v')
    await expect.poll(widths).toEqual([[expect.stringMatching(place), 200]])
  }
  await editor(page).getByText('Start').click()
  await pastePicture(page, 'image.png')
  await expect.poll(widths).toEqual([[expect.any(String), 200]])
  const [[first]] = (await widths()) as [[string]]
  await copyInto('^Trip$', async () => {
    await page.getByRole('link', { name: 'Home' }).click()
    await page.getByRole('article').click()
    await editor(page).getByText('The end.').click()
  })
  // The lookahead refuses a folder name that starts with that of the first note or with "Trip".
  // The new note must therefore have its own copy, which does not depend on either of the others.
  await copyInto(`^(?!${first}|Trip)`, async () => {
    await page.getByRole('link', { name: 'Notes' }).click()
    await notes.getByRole('button', { name: 'New Note' }).click()
  })
  await notes.locator('[aria-current]').waitFor() // The new note has moved the first one down.
  const firstNote = notes.getByRole('button', { name: /^First/ })
  await firstNote.hover() // Its other buttons are hidden until then.
  await firstNote.locator('..').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await firstNote.waitFor({ state: 'detached' })
  // The reload discards what the page held in memory, so the picture has to be found again from
  // what is stored, after the first note is gone.
  await page.reload()
  await expect.poll(widths).toEqual([[expect.any(String), 200]])
})

/**
 * Uses forms that a Markdown writer tends to normalise: an underlined heading, a wrapped
 * paragraph, a reference link, star bullets and a deep indent. An export that rewrote the whole
 * text would differ from it.
 */
const README = `<!-- lint off -->
Sample
======

A paragraph that is wrapped in the file,
with a [link][home] and \`code\`.

* one
    1. nested
* two

[home]: https://a.example
`

test('an export changes only what was edited, and files with another encoding and long ones can be read', async () => {
  const folder = newFolder()
  const [source, exported, edited, chinese, long] = [
    ...['Sample.md', 'exported.zip', 'edited.zip', 'Chinese.txt', 'Long.json'],
  ].map((name) => join(folder, name)) as [string, string, string, string, string]
  writeFileSync(source, README)
  // Without an encoding option the output is a buffer, so the bytes reach the file unchanged and
  // are not valid UTF-8.
  writeFileSync(chinese, execFileSync('iconv', ['-f', 'utf-8', '-t', 'gb18030'], { input: '你好，世界。' }))
  // Each of the 6000 entries takes four lines, which makes 24,002 lines with the outer brackets.
  writeFileSync(
    long,
    JSON.stringify(
      Array.from({ length: 6000 }, (_, id) => ({ id, name: `n${id}` })),
      null,
      2,
    ),
  )
  const { page } = await startApp({ documents: [fixturePdf('geometry')], dialogs: [exported, edited] })
  // Files are dropped on a card of the home page, so each opening starts there. The PDF in the
  // library provides that card.
  const open = async (path: string) => {
    await page.getByRole('link', { name: 'Home' }).click()
    await dropFiles(page.getByRole('article').first(), [path])
  }
  // The file can exist before it is completely written, so the notice is awaited too. The archive
  // holds one text here, so `-p` prints just that text.
  const save = async (zip: string) => {
    await page.keyboard.press('Control+s')
    await expect.poll(() => existsSync(zip)).toBe(true)
    await page.getByText('Exported', { exact: true }).first().waitFor()
    return execFileSync('unzip', ['-p', zip], { encoding: 'utf8' })
  }
  await open(source)
  await editor(page)
    .getByRole('listitem')
    .filter({ hasText: /^nested$/ })
    .waitFor()
  expect(await save(exported)).toBe(README)
  await editor(page).getByText('two', { exact: true }).click()
  await page.keyboard.press('End')
  await page.keyboard.type(' and more')
  // Only the edited list item may differ. The nested item, the link definition and the line breaks
  // must come back as they were.
  expect(await save(edited)).toBe(README.replace('* two', '* two and more'))

  await open(chinese)
  await editor(page).getByText('你好，世界。').waitFor()
  await open(long)
  await editor(page).getByText('"n0"').click()
  await page.keyboard.press('Home')
  await page.keyboard.type('typed')
  await editor(page).getByText('typed').waitFor()

  // Only the visible lines are in the page, so the start of the code stands for all of it.
  const start = async () => (await editor(page).getByRole('textbox').innerText()).slice(0, 100)
  // Taken after "typed" was entered, so each undo below must take back just one step and leave
  // that word in place.
  const before = await start()
  // Tab must change the text and not move the focus. Deleting everything must be undone in one
  // step as well.
  for (const keys of [['Tab'], ['Control+a', 'Delete']]) {
    for (const key of keys) await page.keyboard.press(key)
    await expect.poll(start).not.toBe(before)
    await page.keyboard.press('Control+z')
    await expect.poll(start).toBe(before)
  }
})
