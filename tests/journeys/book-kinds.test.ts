// Books that are broken, or that are read in another direction.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { shareApp } from '../app'
import {
  button,
  chapterOf,
  clickText,
  expectOnPage,
  goToEntry,
  isOnPage,
  marksOf,
  openBook,
} from '../books/book-steps'
import { makeBook, PICTURE, paragraphs, sampleBook } from '../books/make-book'

/**
 * All books are built while the module loads, since the app that the tests share is started with
 * the whole collection. A test opens its book by name, reads the page inside the frame of the
 * reader and closes the tab, so the next one does not find it open. Settings and reading places
 * outlive a test, because the app is not started anew each time. Only the last test starts it
 * again, with a link to a mark.
 */
const chapters = [paragraphs('A', 40), paragraphs('B', 40)]
const plain = await makeBook({ chapters })
/**
 * The keys become the names of the books and of the test cases. An EPUB is a ZIP archive, whose
 * directory is at its end, so half of the file has lost it.
 */
const UNREADABLE = {
  empty: Buffer.alloc(0),
  'cut-off': plain.subarray(0, plain.length / 2),
  encrypted: await makeBook({
    chapters,
    files: { 'META-INF/encryption.xml': '<encryption><CipherReference URI="c0.xhtml"/></encryption>' },
  }),
}
/**
 * Vertical text in `vertical-rl` runs from right to left, so this book shares its forward key with
 * the leftward one.
 */
const DIRECTIONS = {
  plain,
  leftward: await makeBook({ chapters, direction: 'rtl' }),
  vertical: await makeBook({ chapters, direction: 'rtl', css: 'html { writing-mode: vertical-rl }' }),
}
/**
 * The names must be unique. They also appear in the storage key of the reading place and in the
 * folder of the marks, which is how the tests find both.
 */
const app = shareApp({
  documents: Object.entries({
    ...UNREADABLE,
    ...DIRECTIONS,
    'live-manual': sampleBook('live-manual-epub', 'live-manual.en.epub'),
    'damaged-marks': plain,
    debmake: sampleBook('debmake-doc', 'debmake-doc.zh-cn.epub'),
    coloured: await makeBook({
      chapters: [
        `<p id="sheet">Sheet</p><p id="inline" style="color: #111 !important">Inline</p>
        <div class="math"><img src="formula.png" alt="x"/></div>`,
      ],
      css: `body { border: 40px solid white }
        html body #sheet { color: black !important; text-shadow: 0 1px white }`,
    }),
    sized: await makeBook({
      chapters: ['<p id="sheet">Sheet</p><p style="font-size: 15pt">Inline</p>'],
      css: '#sheet { font-size: 20px }',
    }),
    questions: await makeBook({
      chapters: [
        `<table><tr><td width="1%">9.10.</td><td>${'Why is the sky blue? '.repeat(20)}</td></tr></table>`,
      ],
    }),
    wide: await makeBook({
      chapters: ['<p><img width="2400" height="100" src="wide.png" alt=""/></p>'],
      css: 'p { text-indent: 6em } img { margin: 0 1em }',
      files: { 'wide.png': PICTURE },
    }),
    'no-contents': await makeBook({ chapters, files: { 'nav.xhtml': '' } }),
  }).map(([name, epub]) => ({ name, epub })),
})

const closeTab = () => app().page.keyboard.press('Control+w')
/**
 * Reads the place that the reader has saved. If there is none yet, the result is an empty object,
 * and its `href` and `cfi` are `undefined`.
 */
const storedPlace = (name: string) =>
  app().page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? '{}'), `epub-reader-${name}`)

test.each(Object.keys(UNREADABLE))('the book "%s" says that it cannot be read', async (name) => {
  const { page } = app()
  await page.getByRole('article').filter({ hasText: name }).click()
  await page.getByRole('alert').getByText('Error loading book').waitFor()
  await closeTab()
})

test.each([
  ['plain', 'ArrowRight', 'ArrowLeft'],
  ['leftward', 'ArrowLeft', 'ArrowRight'],
  ['vertical', 'ArrowLeft', 'ArrowRight'],
])(
  'in the book "%s" the next page comes with %s, and it opens where it was left',
  async (name, forward, back) => {
    const { page } = app()
    const paragraph = (id: string) => chapterOf(page).locator(`#${id}`)
    // Returns only after the saved place has changed, so the next step never reads the place of
    // the page before. A key that does nothing makes it fail.
    const turn = async (key: string) => {
      const before = await storedPlace(name)
      await page.keyboard.press(key)
      await expect.poll(() => storedPlace(name)).not.toEqual(before)
    }
    await openBook(page, name)
    await expectOnPage(paragraph('A0'))
    await clickText(page, paragraph('A0')) // Keys work with the focus in the frame too.
    await turn(forward)
    await expectOnPage(paragraph('A0'), false)
    // An EPUB CFI gives the ids of elements in square brackets, so a place containing `[A17]`
    // yields A17. That paragraph must be on the page now and again after the book is reopened.
    const id = /\[(A\d+)\]/.exec((await storedPlace(name)).cfi)?.[1] ?? ''
    expect(await isOnPage(paragraph(id))).toBe(true)

    await closeTab()
    // The old frame has to be gone first, or the checks after reopening could be met by the view
    // that is being closed.
    await page.locator('iframe[sandbox]').waitFor({ state: 'detached' })
    await openBook(page, name)
    await expectOnPage(paragraph(id))
    await expectOnPage(paragraph('A0'), false)

    // Turns pages until the saved place leaves the first chapter, however many pages that takes.
    while ((await storedPlace(name)).href === '/c0.xhtml') await turn(forward)
    await expectOnPage(paragraph('B0'))
    await turn(back)
    // A39 is the last of the 40 paragraphs. Going back must lead to the end of the previous
    // chapter, not to its beginning.
    await expectOnPage(paragraph('A39'))
    await closeTab()
  },
)

test('turning pages skips chapters whose file is missing', async () => {
  const { page } = app()
  await openBook(page, 'live-manual')
  const visited = new Set<string>()
  await expect
    .poll(
      async () => {
        // Each attempt turns one page and adds its chapter to the set. Pages of the same chapter
        // do not raise the size, and a reader stuck at a missing file would never reach the six
        // chapters needed.
        await button(page, 'Next Page').click()
        return visited.add((await storedPlace('live-manual')).href).size
      },
      { timeout: 40_000 },
    )
    .toBeGreaterThan(5)
  await closeTab()
})

test('a link to an empty anchor in another chapter shows its page', async () => {
  const { page } = app()
  await openBook(page, 'debmake')
  await goToEntry(page, '4. 简单例子')
  // The event is sent straight to the link, which may lie on another page of the chapter, where a
  // mouse click could not reach it.
  await chapterOf(page).locator('a[href="ch05.html#dbgsym"]').first().dispatchEvent('click')
  // An empty anchor has no area of its own to be seen, so its parent is checked.
  await expectOnPage(chapterOf(page).locator(':has(> #dbgsym)'))
  await closeTab()
})

test('the dark theme replaces the colours of a book', async () => {
  const { page } = app()
  await openBook(page, 'coloured')
  // The setting stays in the shared app, so the tests below run with the dark theme too.
  await page.evaluate(() => SIVU.setting.changeSetting('themeSource', 'dark'))
  const colors = () =>
    chapterOf(page)
      .locator('p')
      .evaluateAll((all) => all.map((paragraph) => getComputedStyle(paragraph).color))
  // One paragraph gets its colour from a specific rule in the style sheet, the other from its own
  // `style` attribute, and both say `!important`. The theme has to win over each.
  await expect.poll(colors).toEqual(['rgb(236, 235, 231)', 'rgb(236, 235, 231)'])
  const styleOf = (selector: string, property: string) =>
    chapterOf(page)
      .locator(selector)
      .evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), property)
  expect(await styleOf('#sheet', 'text-shadow')).toBe('none')
  expect(await styleOf('img', 'filter')).toBe('invert(1)')
  await closeTab()
})

test('zooming also changes texts with a fixed size', async () => {
  const { page } = app()
  await openBook(page, 'sized')
  const sizes = () =>
    chapterOf(page)
      .locator('p')
      .evaluateAll((all) => all.map((paragraph) => getComputedStyle(paragraph).fontSize))
  // 15pt are 20px, because a point is 4/3 of a pixel. One step of zoom makes 22px of both, so it
  // multiplies by 1.1, whether the size is in the style sheet or on the element.
  await expect.poll(sizes).toEqual(['20px', '20px'])
  await button(page, 'Zoom In').click()
  await expect.poll(sizes).toEqual(['22px', '22px'])
  await closeTab()
})

test('a number beside a long text keeps its digits on one line', async () => {
  const { page } = app()
  await openBook(page, 'questions')
  const countLines = () =>
    chapterOf(page)
      .locator('td')
      .first()
      .evaluate((cell) => {
        const content = cell.ownerDocument
        const range = content.createRange()
        range.selectNodeContents(content.createTreeWalker(cell, NodeFilter.SHOW_TEXT).nextNode() ?? cell)
        // A range has one box for each line of its text. If “9.10.” broke after “9.”, there would
        // be two different bottoms and the result would be 2.
        return new Set([...range.getClientRects()].map(({ bottom }) => bottom)).size
      })
  await expect.poll(countLines).toBe(1)
  await closeTab()
})

test('a wide picture in an indented paragraph fits on its page', async () => {
  const { page } = app()
  await openBook(page, 'wide')
  // The indent and the margins of this book push the picture to the right, so limiting its width
  // to that of the page would not be enough.
  const readWidths = () =>
    chapterOf(page)
      .locator('img')
      .evaluate((picture) => {
        // The frame is as wide as all pages of the chapter side by side. A picture that spills
        // over would make it two pages wide, so `pages` would be 2. The fallback values let the
        // check fail when an element is missing.
        const { innerWidth = 0, frameElement } = picture.ownerDocument.defaultView ?? {}
        const pageWidth = frameElement?.closest('.epub-container')?.clientWidth
        return {
          isCut: picture.getBoundingClientRect().right > innerWidth,
          pages: innerWidth / (pageWidth ?? 1),
        }
      })
  await expect.poll(readWidths).toEqual({ isCut: false, pages: 1 })
  await closeTab()
})

test('an unreadable list of marks is not overwritten', async () => {
  const { page } = app()
  // The file is replaced before the book is opened for the first time, so the reader meets the
  // broken list when it loads.
  writeFileSync(join(app().userData, 'Sivu.library/epub/damaged-marks/annotations.json'), '[{"id":')
  await openBook(page, 'damaged-marks')
  await page.getByText('Annotations could not be read').waitFor()
  await clickText(page, chapterOf(page).locator('#A1'), 2)
  await page.locator('.selection-popup').waitFor()
  // `count` does not wait, so the popup has to be there first. Before that the result would be 0
  // in any case.
  expect(await button(page, 'Highlight').count()).toBe(0)
  await closeTab()
})

test('keys turn no pages of a hidden book, and marking the same words again replaces the mark', async () => {
  const { page } = app()
  await openBook(page, 'no-contents')
  const word = chapterOf(page).locator('#A1')
  // Both tools mark the same word in turn. One mark with the type of the second tool must remain,
  // not two on top of each other.
  for (const tool of [/automatically highlight$/, /automatically underline$/]) {
    await button(page, tool).click()
    await clickText(page, word, 2)
  }
  await expect
    .poll(() => marksOf(page).evaluateAll((marks) => marks.map((mark) => mark.dataset.type)))
    .toEqual(['underline'])

  const place = await storedPlace('no-contents')
  await openBook(page, 'plain')
  const other = await storedPlace('plain')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowRight')
  // The visible book must have reacted before the hidden one is compared. Otherwise its unchanged
  // place might only mean that the keys had not been handled yet.
  await expect.poll(() => storedPlace('plain')).not.toEqual(other)
  expect(await storedPlace('no-contents')).toEqual(place)
  await closeTab()
  await page.getByRole('tab', { name: 'no-contents' }).click()
  await expectOnPage(marksOf(page))

  const id = await marksOf(page).getAttribute('data-id')
  // Leaves the page of the mark, so that only following the link can bring it back into sight.
  await button(page, 'Next Page').click()
  await expectOnPage(word, false)
  await app().startAgain(
    `sivu://#/sivu/epub-reader/no-contents?annotationId=${id}&fileId=no-contents&workspaceId=bench`,
  )
  await expectOnPage(marksOf(page).locator('.border-rect'))
})
