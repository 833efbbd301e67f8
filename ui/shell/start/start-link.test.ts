// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllGlobals())

test('the link of the start waits for a page with a bridge, and is taken once', async () => {
  const link = { route: '/new', params: { title: 'Fast' } }
  history.replaceState(null, '', `/?link=${encodeURIComponent(JSON.stringify(link))}`)
  // The link is read while the module is evaluated, so each load needs a fresh module.
  const load = async (bridge?: object) => {
    vi.resetModules()
    vi.stubGlobal('SIVU', bridge)
    return (await import('./start-link')).startLink
  }
  expect(await load()).toBeUndefined()
  expect(await load({})).toEqual(link)
  // The load before removed the link from the address, while the first one, without a bridge, had
  // left it there.
  expect(await load({})).toBeUndefined()
})
