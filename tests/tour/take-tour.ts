// Opens views of the application with a full library, and checks each in every interface language and in the smallest window.
import type { JSHandle, Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { NORMAL_MODE, startApp } from '../app'
import { newFolder } from '../plugins/plugin-page'
import { storesOf, type WindowStores } from '../window-stores'
import { fillLibrary } from './library'
import { lookAround } from './look-around'
import { startTourServices } from './services'
import { closeAll, type Stop } from './stops'

export const TOUR_TIMEOUT_MS = 900_000

/** Fails with the faults of all stops. The window stays open for the rest of the test. */
export async function takeTour(stops: Stop[]): Promise<{ page: Page; stores: JSHandle<WindowStores> }> {
  const services = await startTourServices()
  onTestFinished(services.stop)
  const userData = newFolder()
  await fillLibrary(userData, services.siteUrl)
  const app = await startApp({ userData, builtinPlugins: 'real', env: services.env, ...NORMAL_MODE })
  const { page } = app
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  await services.addSlowService(page)
  const stores = await storesOf(page)

  const faults: Record<string, string[]> = {}
  for (const stop of stops) {
    await closeAll(page)
    await stop.open(page)
    const found = [...(await lookAround(page, stores, stop)), ...errors.splice(0)]
    if (!found.length) continue
    faults[stop.name] = found
    await app.report(`tour ${stop.name}`)
  }
  await closeAll(page)
  expect(faults).toEqual({})
  return { page, stores }
}
