// How the pages of a book are laid out.
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { chapterOf, expectOnPage, goToEntry, openBook } from '../books/book-steps'
import { sampleBook } from '../books/make-book'
import { settledBox } from '../settled-box'

// Opens a real book and checks its layout by measuring boxes. First the width of the drawn pages
// is compared before and after the book has been hidden behind another tab. Then
// `headingsThatEndPages` goes through the chapter with that same width, which it needs to turn
// positions into page numbers.
test('a book still fits its space after a visit to another page, and no heading is the last line of a page', async () => {
  const documents = [{ name: 'policy', epub: sampleBook('debian-policy', 'policy.epub') }]
  const { page } = await startApp({ documents })
  await openBook(page, 'policy')
  // The width read next is the measure for everything below, so the layout must have come to rest.
  await settledBox(page.locator('[id^="epub-view-"] .epub-container'))
  const widthsOf = () =>
    page.locator('[id^="epub-view-"] .epub-container').evaluate((pages) => {
      const area = pages.parentElement
      // The room is rounded down to an even number: 801 pixels count as 800.
      return { drawn: pages.clientWidth, room: area && area.clientWidth - (area.clientWidth % 2) }
    })
  const { drawn } = await widthsOf()
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('tab', { name: 'policy' }).click()
  await expect.poll(widthsOf).toEqual({ drawn, room: drawn })

  await goToEntry(page, /Main building script/)
  await expectOnPage(chapterOf(page).getByRole('heading', { name: /Main building script/ }))
  expect(await headingsThatEndPages(chapterOf(page).locator('body'), drawn)).toEqual([])
})

/** Returns the headings after which a page ends. The pages of a chapter are side by side. */
const headingsThatEndPages = (chapter: Locator, pageWidth: number) =>
  chapter.evaluate((body, width) => {
    // With pages 800 wide, a box that starts at 1650 is on page 2, counted from 0.
    const pageOf = (box: DOMRect | undefined) => box && Math.floor(box.left / width)
    // A heading is skipped if nothing follows it or if the next element has no box, since there is
    // no text to be parted from.
    return [...body.querySelectorAll('h1, h2, h3, h4')]
      .filter(({ nextElementSibling }) => nextElementSibling?.getClientRects().length)
      .filter((heading) => {
        // A heading that wraps can have several boxes. The last one is compared with the first box
        // of what follows.
        const [lastLine] = [...heading.getClientRects()].slice(-1)
        return pageOf(lastLine) !== pageOf(heading.nextElementSibling?.getClientRects()[0])
      })
      .map(({ textContent }) => textContent)
  }, pageWidth)
