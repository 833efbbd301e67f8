// Translating and exporting books. Only the AI service is scripted; epubcheck and pandoc judge the copy.
import { execFileSync, spawnSync } from 'node:child_process'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { serve } from '../../main/library/testing/fixtures'
import { startApp } from '../app'
import {
  addService,
  button,
  chapterOf,
  clickText,
  expectOnPage,
  exportTranslation,
  goToEntry,
  marksOf,
  openBook,
  startTranslation,
  waitUntilPlaced,
} from '../books/book-steps'
import { makeBook, PICTURE, paragraphs } from '../books/make-book'
import { dropFiles } from '../drop-files'
import { newFolder } from '../plugins/plugin-page'
import { startChatService } from '../stand-ins/start-chat-service'

/**
 * Two journeys go the same way: a book is made, shown in the running app, translated through a
 * scripted chat service and exported to the path that the save dialog is given. The first compares
 * what the page shows in each of the three modes, then has outside tools read the copy. The second
 * counts what reaches a local server while such a book is opened, clicked, translated and
 * exported. Each test starts its own service and app, but inside a test every step builds on the
 * ones before: the highlight from the start is looked for again after the translation.
 */
const FIRST_CHAPTER = `<h1>Lens</h1><p id="picture">A &lt;b&gt; &amp; <img src="lens.png" alt=""/> c</p>
  <blockquote><p>Quoted</p> <p>Twice</p></blockquote><ul><li>Item</li></ul>${paragraphs('A', 30)}
  <table id="table"><tr><td>Cell</td><td>12</td></tr></table>
  <ul id="index"><li><a href="c1.xhtml">Entry</a><ul><li>Part</li></ul></li></ul>`

/**
 * The stop is registered with the running test, so this has to be called inside a test. The hook
 * does not wait for the service to end, because void drops the promise.
 */
async function startService() {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  return service
}

test('a translation continues after a failure, is read in three modes and is exported as a valid book', async () => {
  const service = await startService()
  const copy = join(newFolder(), 'copy.epub')
  const chapters = [FIRST_CHAPTER, paragraphs('B', 3), paragraphs('C', 3)]
  const epub = await makeBook({ chapters, files: { 'lens.png': PICTURE } })
  const app = await startApp({ documents: [{ name: 'lens', epub }], dialogs: [copy] })
  const { page } = app
  const chapter = chapterOf(page)
  const chooseMode = (name: string) => page.getByRole('radiogroup').getByText(name, { exact: true }).click()
  await addService(page, service.url, 'plain+fail-at-2')
  await openBook(page, 'lens')
  await clickText(page, chapter.locator('#A0'), 2)
  await button(page, 'Highlight').click()

  await startTranslation(page)
  await page.getByRole('alert').waitFor()
  // The failed run has already stored its finished part under one key, which is what the second
  // start can continue from.
  expect(app.readJson('Sivu.library/epub/lens/translates.json')).toEqual([
    ['zh_cn-my-service-c0', expect.any(Array)],
  ])
  await startTranslation(page)
  await page.getByText('Translation successful').waitFor()
  // Each value counts how often a text was translated over both runs. A text that was sent again
  // would add a 2 to the set, and no translations at all would leave it empty, so both cases fail.
  expect(new Set(Object.values(await service.translated()))).toEqual(new Set([1]))

  const picture = chapter.locator('#picture')
  // The picture has a space on either side and no text of its own, so the original reads with two
  // spaces before the c. The translation follows in the same element with one space.
  expect(await picture.textContent()).toBe('A <b> &  c译：A <b> & c')
  await expectOnPage(marksOf(page))
  await clickText(page, chapter.locator('#A0 .translated-item'), 3)
  await page.locator('.selection-popup').getByRole('button', { name: 'Notes' }).waitFor()
  // count() does not wait, so the popup has to be there first. Otherwise the missing button would
  // prove nothing.
  expect(await button(page, 'Highlight').count()).toBe(0)

  await button(page, 'Next Page').click()
  // The stored position holds the id of a paragraph in brackets: from "[A12]" the pattern takes
  // A12, and slice(1) below makes it the number 12. As long as nothing is stored the number is
  // NaN, which is not greater than 0, so the poll goes on.
  const placeId = () => page.evaluate(() => /\[(A\d+)\]/.exec(localStorage['epub-reader-lens'])?.[1])
  await expect.poll(async () => Number((await placeId())?.slice(1))).toBeGreaterThan(0)
  // The id is read once here. The locator keeps naming this paragraph even if the stored position
  // changes with the mode.
  const reading = chapter.locator(`#${await placeId()}`)
  await chooseMode('Translated')
  await expect.poll(() => picture.textContent()).toBe('译：A <b> & c')
  // An element that is not laid out has an offsetWidth of 0, so this shows that the picture is
  // still drawn in the translated paragraph.
  expect(await picture.locator('img').evaluate((image: HTMLImageElement) => image.offsetWidth)).toBe(1)
  expect(await chapter.locator('blockquote').textContent()).toBe('译：Quoted 译：Twice')
  // A cell with only a number has no translation mark and stays as it is, also in this mode.
  expect(await chapter.locator('#table').textContent()).toBe('译：Cell12')
  // innerText follows the layout, so the nested entry comes on a line of its own. textContent
  // would not show that break.
  expect(await chapter.locator('#index').innerText()).toBe('译：Entry\n译：Part')
  expect(await marksOf(page).count()).toBe(0)
  // Changing the mode changes the length of the text, yet the paragraph being read has to stay on
  // the page, here and after the next change.
  await expectOnPage(reading)
  await chooseMode('Original')
  await expect.poll(() => picture.textContent()).toBe('A <b> &  c')
  await expectOnPage(reading)

  await chooseMode('Translated')
  await button(page, 'Annotate').click()
  // The mark is not drawn in translated mode, so choosing the annotation has to bring back a mode
  // that contains the original text.
  await page.getByRole('option').getByText('A0').click()
  await expectOnPage(marksOf(page))
  expect(await page.getByRole('radio', { name: 'Bilingual' }).isChecked()).toBe(true)

  await exportTranslation(page)
  // spawnSync does not throw when the checker ends with an error code, so its report can be
  // compared. Both streams are joined, and the summary is found in either.
  const check = spawnSync('java', ['-jar', '/usr/share/java/epubcheck.jar', copy], { encoding: 'utf8' })
  expect(check.stdout + check.stderr).toContain('0 fatals / 0 errors')
  const text = execFileSync('pandoc', ['-t', 'plain', '--wrap=none', copy], { encoding: 'utf8' })
  // With --wrap=none a paragraph is one line, so .* takes the rest of the original and \s* crosses
  // the blank line to its translation. The samples are from both ends of the long chapter and from
  // the last one.
  for (const start of ['A0', 'A29', 'C2'])
    expect(text).toMatch(new RegExp(`${start} The.*\\s*译：${start} The`))
  expect(readdirSync(join(app.userData, 'Sivu.library/epub/lens')).join()).not.toContain('temp_export')
})

test('a hostile book runs no scripts and contacts no server', async () => {
  const requests: unknown[] = []
  // Each address that is asked for is noted. push returns the new length, which serves as the
  // answer.
  const outside = await serve((request, response) => response.end(String(requests.push(request.url))))
  const folder = newFolder()
  // The book names the outside server in a style import, links, a refresh, a picture, a frame, an
  // object, a video and a background. Beside these it has a style and a picture of its own, which
  // must still work. The second chapter is not well-formed XML, because of its entity and its open
  // br.
  const book = await makeBook({
    css: `@import url(${outside}/import); p { color: rgb(1, 2, 3) }`,
    head: `<link rel="stylesheet" href="${outside}/css"/><link rel="prefetch" href="${outside}/prefetch"/>
      <meta http-equiv="refresh" content="0;url=${outside}/refresh"/><script>top.pwned = 1</script><script src="x.js"/>`,
    chapters: [
      `<p><a id="script" href="javascript:top.pwned=1">script</a> <a id="own" href="/index.html#/sivu/trash">own</a>
        <a id="inner" href="c1.xhtml#end">inner</a></p>
      <img id="picture" src="own.png"/><img src="${outside}/img" onerror="top.pwned=2"/>
      <iframe src="${outside}/frame"/><iframe src="/index.html"/><IFRAME SRC="/index.html"/>
      <!--><iframe src="/index.html"></iframe>--><object data="${outside}/object"/><video src="${outside}/video"/>
      <p style="background: url(${outside}/background)">Text</p>`,
      '<p>Not&nbsp;well<br>formed</p><p><a id="end"/>Second</p>',
    ],
    files: { 'own.png': PICTURE },
  })
  writeFileSync(join(folder, 'hostile.epub'), book)
  const service = await startService()
  const { page } = await startApp({ documents: [], dialogs: [join(folder, 'copy.epub')] })
  await addService(page, service.url, 'plain')
  await dropFiles(page.getByRole('main'), [join(folder, 'hostile.epub')])
  const chapter = chapterOf(page)
  await waitUntilPlaced(page)
  await expectOnPage(chapter.locator('#inner'))
  // The width is 0 for a picture that did not load, so the book's own file was found.
  expect(await chapter.locator('#picture').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
  expect(await chapter.getByText('Text').evaluate((text) => getComputedStyle(text).color)).toBe(
    'rgb(1, 2, 3)',
  )
  expect(await chapter.locator('iframe[src], object[data]').count()).toBe(0)

  const address = page.url()
  // The inner link comes last because it leads away to the second chapter, while the other two are
  // clicked in the first.
  for (const link of ['#script', '#own', '#inner']) await clickText(page, chapter.locator(link))
  await expectOnPage(chapter.getByText('Second'))
  await startTranslation(page)
  await chapter.getByText('译：Second').waitFor()
  await page.getByText('Translation successful').waitFor()
  await goToEntry(page, 'Chapter 1')
  await chapter.getByText('译：Text').waitFor()
  await exportTranslation(page)

  // This comes after opening, clicking, translating and exporting, so a request from any of these
  // steps would be in the list.
  expect(requests).toEqual([])
  // The scripts of the book would set pwned on the top window, which is the one that is asked
  // here. The unchanged address shows that no link has moved the window.
  expect([page.url(), await page.evaluate(() => 'pwned' in window)]).toEqual([address, false])
})
