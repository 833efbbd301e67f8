/*
 * Tours the pages and panes in one run, then looks at the quick translation window by itself,
 * because it opens as a separate page. That last check uses the page and stores which the tour
 * hands back.
 */
import { expect, test } from 'vitest'
import { lookAtQuickWindow } from '../tour/look-around'
import { pageStops, paneStops } from '../tour/stops'
import { TOUR_TIMEOUT_MS, takeTour } from '../tour/take-tour'

test(
  'no page or pane has a text in another language, a cut label, a button out of sight or an error',
  async () => {
    const { page, stores } = await takeTour([...pageStops, ...paneStops])
    // The wait is set up before the click, else the window could open unnoticed.
    const [quick] = await Promise.all([
      page.context().waitForEvent('page'),
      page.getByRole('button', { name: 'Quick Translate' }).click(),
    ])
    await quick.getByRole('textbox', { name: 'Original' }).waitFor()
    expect(await lookAtQuickWindow(quick, stores)).toEqual([])
  },
  TOUR_TIMEOUT_MS,
)
