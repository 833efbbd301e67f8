/*
 * Sends 150 MB from a page to the host and back through a desktop made for the test, and lets the
 * page report what returned.
 */
import { afterAll, expect, it } from 'vitest'
import { TestDesktop } from '../testing/test-desktop'

const desktop = new TestDesktop()
afterAll(() => desktop.dispose())

it('carries 150 MB both ways', async () => {
  let report = (_seen: unknown) => {}
  // The executor runs at once, so `report` already resolves the promise when the desktop starts.
  const seen = new Promise((resolve) => {
    report = resolve
  })
  await desktop.start(
    {
      'index.html': '<!doctype html><script src="index.js"></script>',
      'index.js': `hostChannel.invoke('echo', new Uint8Array(150e6).fill(7)).then((bytes) =>
        hostChannel.send('seen', [bytes.constructor.name, bytes.length, bytes[0], bytes.at(-1)]))`,
    },
    {
      onRequest: async (_name, [bytes]) => bytes,
      onMessage: (_name, payload) => report(payload),
    },
  )
  await desktop.platform.windows.open({ page: 'index.html', title: '', size: { width: 400, height: 300 } })
  expect(await seen).toEqual(['Uint8Array', 150e6, 7, 7])
})
