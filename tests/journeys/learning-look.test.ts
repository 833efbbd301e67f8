// The layout of the pages of a learning wiki, and their use by keyboard.
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { sampleWiki } from '../../ui/dev/sample-wiki'
import type { WikiRecord } from '../../ui/wiki/record'
import { startApp } from '../app'
import { WIKI_FILE, writeWiki } from '../wiki-library'
import { storesOf } from '../window-stores'

/**
 * Opens a sample wiki in the real window and checks that its texts fit and that typing works
 * without a mouse. Each test starts its own app; the two about a filled wiki write the sample to
 * disk first and choose the number of questions. The layout test visits every page the chooser
 * offers at two window sizes and measures the text in the browser. The typing test follows one
 * answer through the field, an unfinished input method composition and the stored file.
 */
const SMALLEST = { width: 556, height: 639 }

function startWithQuestions(questionCount: number) {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'wiki-'))
  writeWiki(userData, sampleWiki({ questionCount }))
  return startApp({ userData })
}

const chooser = (page: Page) => page.getByRole('combobox', { name: '页面' })

async function openWiki(page: Page) {
  await page.getByRole('navigation').getByText('Wiki').click()
  await page.getByRole('toolbar', { name: '页面操作' }).waitFor()
}

async function choosePage(page: Page, title: string) {
  await chooser(page).fill(title)
  // The match is exact because typing a title may also leave options that merely contain it.
  // Waiting for the heading keeps callers from measuring the page shown before.
  await page.getByRole('option', { name: title, exact: true }).click()
  await page.getByRole('heading', { level: 1, name: title }).waitFor()
}

/** Returns texts that are wider than the page or the column in which they are. */
const findOverflowingTexts = (page: Page) =>
  page.locator('main [data-draws-near]').evaluate((place) => {
    // Only elements with text directly inside them count, so one long word is not reported again
    // for every element around it.
    const isText = (element: Element) =>
      [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim())
    const clips = (element: Element) => getComputedStyle(element).overflowX !== 'visible'
    const isInside = (element: Element) => {
      const { right } = element.getBoundingClientRect()
      let box = element.parentElement as Element
      // Climbs to the nearest ancestor that clips sideways or is a grid. The page has to contain
      // one: past the root element there is no parent, and `getComputedStyle` would throw.
      while (!clips(box) && getComputedStyle(box).display !== 'grid') box = box.parentElement as Element
      // One pixel is allowed for fractional layout. In a box that ends at 540, an element ending
      // at 540.6 passes and one ending at 542 is reported.
      return right <= box.getBoundingClientRect().right + 1
    }
    // The inner parts of formulas, drawings and charts are left out; the elements around them are
    // still measured.
    return [...place.querySelectorAll('article :not(.katex *, svg *, .recharts-wrapper *)')]
      .filter((element) => element.checkVisibility({ visibilityProperty: true }) && isText(element))
      .filter((element) => !isInside(element))
      .map((element) => `${element.tagName}: ${element.textContent?.slice(0, 40)}`)
  })

test('without a wiki the page explains how to begin, and creates one', async () => {
  const { page } = await startApp()
  await page.getByRole('navigation').getByText('Wiki').click()
  await page.getByRole('heading', { name: '先创建知识库' }).waitFor()
  await page.getByRole('tab', { name: 'Wiki' }).waitFor()
  for (const name of ['添加选中', '准备资料', '生成页面'])
    expect(await page.getByRole('button', { name }).isDisabled(), name).toBe(true)

  await page.getByRole('textbox', { name: '知识库名称' }).fill('几何')
  await page.getByRole('button', { name: '创建学习知识库' }).click()
  await page.getByText('已创建学习知识库。').waitFor()
  await page.getByRole('heading', { name: '几何 · 待生成' }).waitFor()
})

test('the texts of every kind of page fit the window, also the smallest', async () => {
  const { page } = await startWithQuestions(12)
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  await openWiki(page)
  await chooser(page).click()
  const options = page.getByRole('option')
  // `allTextContents` does not wait. Without this poll a half-filled list would give too few
  // titles, and the loops below would skip pages unnoticed.
  await expect.poll(() => options.count()).toBe(18)
  const titles = await options.allTextContents()
  await page.keyboard.press('Escape')

  for (const size of [{ width: 1516, height: 950 }, SMALLEST]) {
    await page.setViewportSize(size)
    for (const title of titles) {
      await choosePage(page, title)
      const message = `${title} at ${size.width}`
      // Polling gives the layout time to settle after a new size or page before a text counts as
      // too wide.
      await expect.poll(() => findOverflowingTexts(page), { message }).toEqual([])
    }
  }
  expect(errors).toEqual([])
})

test('answers are typed by keyboard alone, and other changes of the page do not disturb the typing', async () => {
  const app = await startWithQuestions(120)
  const { page } = app
  const wikiOnDisk = () => app.readJson(WIKI_FILE) as WikiRecord
  await openWiki(page)
  await chooser(page).focus()
  await page.keyboard.type('针对训练包')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 1, name: '针对训练包' }).waitFor()

  // Questions far below are not drawn yet.
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')
  const wanted = '学生作答：训练 45'
  // Focus is read before each press, so the loop stops on the wanted field. The limit turns a
  // focus trap into an error that names where the focus got stuck.
  for (let presses = 0; (await focused()) !== wanted; presses++) {
    if (presses > 400) throw new Error(`The Tab key leads to "${await focused()}", never to "${wanted}"`)
    await page.keyboard.press('Tab')
  }
  await page.keyboard.type('x = 1 或 2')
  await page.keyboard.press('ArrowLeft')
  const input = await page.context().newCDPSession(page)
  // The caret stands before the 2, so the unfinished "ni" gives "x = 1 或 ni2". Playwright's
  // keyboard cannot leave a composition open, hence the DevTools session.
  await input.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })

  const stores = await storesOf(page)
  // Changes the same page while the composition is open. Drawing the page anew must not reset the
  // field, or the composition and the caret would be lost.
  await stores.evaluate(({ wikiStore }) =>
    wikiStore.updatePage('algebra', 'algebra-practice_pack', { summary: '另一个摘要' }),
  )
  await page.getByText('另一个摘要').first().waitFor()
  await expect
    .poll(() => wikiOnDisk().practiceItems[44]?.draftAnswer, { message: 'typed text is stored' })
    .toBe('x = 1 或 ni2')

  // Replaces the open composition "ni" with the chosen character.
  await input.send('Input.insertText', { text: '你' })
  const field = page.getByRole('textbox', { name: wanted })
  expect(await field.inputValue()).toBe('x = 1 或 你2')
  // Eight characters stand before the caret's old place, and the new one makes nine. A field
  // filled anew would have its caret elsewhere.
  expect(await field.evaluate((element) => (element as HTMLTextAreaElement).selectionStart)).toBe(9)

  // Leaving the page and returning must not bring back the older draft with "ni".
  await choosePage(page, '复习路线')
  await choosePage(page, '针对训练包')
  await expect.poll(() => wikiOnDisk().practiceItems[44]?.draftAnswer).toBe('x = 1 或 你2')
})
