/*
 * Runs `compileScreen` on real files in a temporary folder, with a mock in place of the window's
 * `defineFunction`. The folder is filled once while the module loads, and the tests only read from
 * it, so their order doesn't matter. One test follows the accepted path, and the table walks
 * through the refusals.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { compileScreen } from './compile-screen'

const root = mkdtempSync(join(tmpdir(), 'sivu-screen-'))
afterAll(() => rmSync(root, { recursive: true }))

// The plugin's folder is a link, like for users who have moved their data to another disk.
const pluginDir = join(root, 'linked')
mkdirSync(join(root, 'Probe@1.0.0'))
symlinkSync(join(root, 'Probe@1.0.0'), pluginDir)
writeFileSync(join(pluginDir, 'components.js'), 'own code')
writeFileSync(join(root, 'outside.js'), 'other code')
symlinkSync(join(root, 'outside.js'), join(pluginDir, 'link.js'))
writeFileSync(join(pluginDir, 'large.js'), '')
// One byte over the limit: 16,777,217 against 16,777,216, which would still pass because the check
// is `>`.
truncateSync(join(pluginDir, 'large.js'), 16 * 1024 * 1024 + 1)

const pluginWith = (componentPath?: string) =>
  ({ pluginId: 'Probe', version: '1.0.0', isInstalled: true, pluginDir, componentPath }) as const

test('the screen is compiled into the slot that is returned', async () => {
  const defineFunction = vi.fn()
  const slot = await compileScreen({ defineFunction }, pluginWith(join(pluginDir, 'components.js')))
  expect(defineFunction).toHaveBeenCalledWith(slot, ['require', 'exports', 'module'], 'own code')
})

// The web address fails with ENOENT because `realpath` takes it for a relative path on disk, so
// nothing is fetched.
test.each([
  ['a plugin that is not installed', undefined, /not installed/],
  ['a plugin without a screen', pluginWith(), /no screen/],
  ['a file outside the folder', pluginWith(join(root, 'outside.js')), /outside/],
  ['a link that leads outside', pluginWith(join(pluginDir, 'link.js')), /outside/],
  ['a web address', pluginWith('https://example.org/components.js'), /ENOENT/],
  ['a file over 16 MB', pluginWith(join(pluginDir, 'large.js')), /16 MB/],
])('%s is refused, and no code reaches the page', async (_, plugin, reason) => {
  const defineFunction = vi.fn()
  await expect(compileScreen({ defineFunction }, plugin)).rejects.toThrow(reason)
  expect(defineFunction).not.toHaveBeenCalled()
})
