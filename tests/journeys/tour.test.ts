// Everything that can be opened, over a full library, in every language of the interface and in the smallest window.
import { expect, onTestFinished, test } from 'vitest'
import { NORMAL_MODE, startApp } from '../app'
import { newFolder } from '../plugins/plugin-page'
import { fillLibrary } from '../tour/library'
import { lookAround, lookAtQuickWindow } from '../tour/look-around'
import { startTourServices } from '../tour/services'
import { closeAll, stops } from '../tour/stops'
import { storesOf } from '../window-stores'

/**
 * Fifteen minutes, for all stops together.
 */
const TOUR_TIMEOUT_MS = 900_000

test(
  'no place has a text in another language, a cut label, a button out of sight or an error',
  async () => {
    const services = await startTourServices()
    // Registered before anything else can fail, so the services are stopped in that case too.
    onTestFinished(services.stop)
    const userData = newFolder()
    await fillLibrary(userData, services.siteUrl)
    const app = await startApp({
      ...{ userData, builtinPlugins: 'real', env: services.env },
      ...NORMAL_MODE,
    })
    const { page } = app
    // Collects errors from the whole run. Each stop empties the list after its look around, so an
    // error is counted for the stop at which it is found, and errors from the start count for the
    // first stop.
    const errors: string[] = []
    page.on('pageerror', (error) => errors.push(error.message))
    page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
    await services.addSlowService(page)
    const stores = await storesOf(page)

    const faults: Record<string, string[]> = {}
    for (const stop of stops) {
      // Each stop begins with everything closed, so that what the one before it opened does not
      // get into its findings.
      await closeAll(page)
      await stop.open(page)
      const found = [...(await lookAround(page, stores, stop)), ...errors.splice(0)]
      if (!found.length) continue
      // Faults are gathered by the name of the stop and compared once at the end, so one run shows
      // every faulty place and not just the first.
      faults[stop.name] = found
      await app.report(`tour ${stop.name}`)
    }
    await closeAll(page)
    const [quick] = await Promise.all([
      page.context().waitForEvent('page'),
      page.getByRole('button', { name: 'Quick Translate' }).click(),
    ])
    await quick.getByRole('textbox', { name: 'Original' }).waitFor()
    const ofQuickWindow = await lookAtQuickWindow(quick, stores)
    // With no faults the length is 0, and spreading 0 adds no key, so the object stays empty.
    expect({ ...faults, ...(ofQuickWindow.length && { 'Quick translation': ofQuickWindow }) }).toEqual({})
  },
  TOUR_TIMEOUT_MS,
)
