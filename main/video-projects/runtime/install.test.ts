/*
 * Runs the patch on small scripts in a temporary folder and compares the file's text afterwards.
 * The scripts are never executed.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { patchCliBrowserOpen } from './install'

const folder = mkdtempSync(join(tmpdir(), 'sivu-patch-'))
afterAll(() => rmSync(folder, { recursive: true }))

async function patch(source: string): Promise<string> {
  const path = join(folder, 'cli.js')
  writeFileSync(path, source)
  await patchCliBrowserOpen(path)
  return readFileSync(path, 'utf8')
}

const opening = (address: string) =>
  `import("open").then((mod) => mod.default(${address})).catch(() => {\n  });`

test('each place where the tool opens a browser asks the variable first, once', async () => {
  // The second address has a line break and a `$&`, which a replacement given as a string would
  // expand to the matched statement.
  const addresses = ['url', 'url + "$&",\n  { wait: false }']
  const patched = await patch(`start()\n${addresses.map(opening).join('\n')}\nend()`)
  for (const address of addresses) {
    expect(patched).toContain(
      `if (process.env.SIVU_HYPERFRAMES_DISABLE_BROWSER_OPEN !== "1") { import("open").then((mod) => mod.default(${address}))`,
    )
  }
  // A second patch must not wrap the statements again.
  expect(await patch(patched)).toBe(patched)
  // An import without the rest of the statement stays as it is.
  expect(await patch('import("open")')).toBe('import("open")')
})
