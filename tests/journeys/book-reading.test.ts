// Reading and marking a real book.
import { expect, test } from 'vitest'
import { startApp } from '../app'
import {
  button,
  chapterOf,
  clickText,
  dragOver,
  expectOnPage,
  goToEntry,
  marksOf,
  openBook,
} from '../books/book-steps'
import { sampleBook } from '../books/make-book'

/**
 * Follows one passage of a real book through a single long journey: it is found, marked, tagged,
 * commented on and quoted, and then looked up again after zooming and a restart. Each step relies
 * on what the earlier ones left behind, so they cannot be reordered freely. The file of this path
 * shows what was saved, while the window shows what is in sight.
 */
const ANNOTATIONS = 'Sivu.library/epub/policy/annotations.json'

test('a passage is found, marked and quoted, and stays in sight after zooming and a restart', async () => {
  const documents = [{ name: 'policy', epub: sampleBook('debian-policy', 'policy.epub') }]
  const first = await startApp({ documents })
  let { page } = first
  await openBook(page, 'policy')
  // A function and not a fixed locator, because `page` is replaced after the restart. Each call
  // uses the current one, and `passage` builds on it.
  const heading = () => chapterOf(page).getByRole('heading', { name: /^4\.9\. Main building script/ })
  const passage = () => heading().locator('+ p')

  await goToEntry(page, /Main building script/)
  await expectOnPage(heading())
  await button(page, 'Table of Contents').click()
  expect(await page.locator('[aria-current="location"]').textContent()).toContain('Main building script')
  await page.keyboard.press('Escape')

  await dragOver(page, passage(), 150)
  await button(page, 'Highlight').click()
  await expectOnPage(marksOf(page))
  await clickText(page, passage())
  await button(page, 'Tags').click()
  await page.getByRole('combobox', { name: 'Search Tags' }).fill('rules')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await button(page, 'Comment').click()
  await page.locator('.comment-input:focus').fill('Worth a second look')
  await page.keyboard.press('ArrowRight') // The caret moves, not the page.
  await page.keyboard.press('Control+Enter')
  // Exactly one annotation may be stored, with the tag and the comment inside it. A second entry
  // would fail, as the lengths are compared too.
  await expect
    .poll(() => first.readJson(ANNOTATIONS))
    .toMatchObject([
      {
        type: 'highlight',
        chapter: '/ch-source.xhtml',
        text: expect.stringMatching(/^This file must/),
        tags: [expect.any(String)],
        comments: [{ text: 'Worth a second look' }],
      },
    ])
  await expectOnPage(marksOf(page))
  await button(page, 'Annotate').click()

  await expectOnPage(passage())
  await clickText(page, passage())
  await page.locator('.selection-more-popup').getByRole('button', { name: 'Delete' }).click()
  const question = page.getByRole('dialog', { name: 'Delete this annotation?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await question.waitFor({ state: 'hidden' })
  // The mark must have survived the cancelled question, since the same click has to open its menu
  // again.
  await clickText(page, passage())
  await page.locator('.selection-more-popup').getByRole('button', { name: 'Notes' }).click()
  await page.locator('.tiptap').getByText('This file must').waitFor()
  // The heading has to stay in sight although the notes have been opened.
  await expectOnPage(heading())
  await clickText(page, heading(), 2)
  await page.locator('.selection-popup').getByRole('button', { name: 'Q&A' }).click()

  // A click waits for its button to be enabled, so all ten steps must be possible, and the tenth
  // has to reach the limit.
  for (let step = 0; step < 10; step++) await button(page, 'Zoom In').click()
  await expect.poll(() => button(page, 'Zoom In').isDisabled()).toBe(true)
  await expectOnPage(heading())
  // With `runBeforeUnload` the call does not wait for the page to close. `ended` makes sure that
  // the app has finished before another one opens the same user data.
  await page.close({ runBeforeUnload: true })
  await first.ended

  ;({ page } = await startApp({ userData: first.userData }))
  await openBook(page, 'policy')
  await expectOnPage(heading())
  await expectOnPage(marksOf(page))

  const footnote = chapterOf(page).locator('a.footnote-reference').first()
  // Takes the part after the hash, so `#id3` gives `id3`. The attribute selector also accepts ids
  // that would need escaping after a `#`.
  const target = chapterOf(page).locator(`[id="${(await footnote.getAttribute('href'))?.split('#')[1]}"]`)
  await footnote.dispatchEvent('click')
  await expectOnPage(target)
  // Moves away from the mark, so that the source link of the note has to bring it back.
  await goToEntry(page, /The Debian Archive/)

  await page.getByRole('link', { name: 'Notes' }).click()
  await page.locator('.note-quote-source:visible').click()
  await expectOnPage(marksOf(page).locator('.border-rect'))

  // The link of the note is followed once, and not again at each visit of the tab.
  await goToEntry(page, /The Debian Archive/)
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('tab', { name: 'policy' }).click()
  await expectOnPage(chapterOf(page).getByRole('heading', { name: /The Debian Archive/ }))
})
