// Several open documents.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { makePdf } from '../../main/library/testing/pdf-fixture'
import { startApp } from '../app'
import { settledBox } from '../settled-box'

const sources = mkdtempSync(join(tmpdir(), 'sivu-tabs-'))
afterAll(() => rmSync(sources, { recursive: true }))

test('open documents keep their place while other tabs are shown, and are not loaded again', async () => {
  const paths = ['One', 'Two'].map((name) => join(sources, `${name}.pdf`))
  // Twenty pages make each document tall enough to be scrolled to 1500.
  for (const path of paths) makePdf(path, { pages: Array(20).fill('BT /F1 12 Tf 10 10 Td (Text) Tj ET') })
  // Each path answers one dialog, so the first import opens One and the second opens Two.
  const { page } = await startApp({ dialogs: paths })
  const tab = (name: string) => page.getByRole('tablist', { name: 'Open tabs' }).getByRole('tab', { name })
  /** Returns the scroll position of each document, and when its frame was loaded. */
  const places = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('iframe')].map(({ contentWindow, contentDocument }) => ({
        loaded: contentWindow?.performance.timeOrigin,
        top: contentDocument?.getElementById('viewerContainer')?.scrollTop,
      })),
    )

  for (const name of ['One', 'Two']) {
    await page.getByRole('button', { name: 'New', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Import File' }).click()
    await tab(name).waitFor()
    const viewer = page.frameLocator('#reader-containers [data-shown] iframe').locator('#viewerContainer')
    // Scrolling waits until the first page has its final size, because a later layout change could
    // move the position.
    await settledBox(viewer.locator('.page').first())
    await viewer.evaluate((element) => element.scrollTo(0, 1500))
  }
  await tab('One').hover()
  const cross = await settledBox(tab('One').locator('..').getByRole('button', { name: 'Close tab' }))
  const name = await settledBox(tab('One').locator('span'))
  // The close button must start to the right of where the name ends, so it does not cover the
  // name.
  expect(cross.x).toBeGreaterThanOrEqual(name.x + name.width)

  const left = await places()
  expect(left.map(({ top }) => top)).toEqual([1500, 1500])

  // The round includes leaving for Home and changing directly between two documents. It ends on
  // One, the tab that the shortcut then closes.
  for (const name of ['Home', 'One', 'Home', 'Two', 'One']) await tab(name).click()
  expect(await places()).toEqual(left)

  await page.keyboard.press('Control+w')
  // Closing the tab must also remove its frame, and the remaining document becomes the selected
  // one.
  await expect.poll(async () => (await places()).length).toBe(1)
  await expect.poll(() => tab('Two').getAttribute('aria-selected')).toBe('true')
})
