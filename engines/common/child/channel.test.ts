/*
 * Runs both ends of a `Channel` in one process over two streams in memory, to check how calls,
 * callbacks, failures and closing pass between them.
 */
import { writeFile } from 'node:fs/promises'
import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { Channel, type Operations } from './channel'

function connect(operations: Operations) {
  const [toChild, toHost] = [new PassThrough(), new PassThrough()]
  new Channel(toChild, toHost, operations)
  return { host: new Channel(toHost, toChild), toHost }
}

test('a child calls back, and other output on its standard output is ignored', async () => {
  const { host, toHost } = connect({
    async sum(bytes: Uint8Array, double: (value: number) => Promise<number>) {
      // This shares a line with the call of `double` that follows, which is found by its marks.
      // The host doubles 20, and 40 + 1 gives 41.
      toHost.write('Warning: no line end')
      return (await double(bytes[0] ?? 0)) + 1
    },
  })
  expect(await host.call('sum', [Uint8Array.of(20), (value: number) => value * 2])).toBe(41)
})

test.runIf(process.platform === 'linux')("a child's full disk arrives in every language", async () => {
  // Writes to this Linux device fail as if the disk were full. The child explains the error before
  // sending it.
  const { host } = connect({ save: () => writeFile('/dev/full', 'text') })
  await expect(host.call('save', [])).rejects.toMatchObject({
    text: { en: expect.stringContaining('disk is full'), zh: expect.stringContaining('磁盘已满') },
  })
})

test('closing fails the waiting call and later ones', async () => {
  const { host } = connect({ hang: () => new Promise(() => {}) })
  const waiting = host.call('hang', [])
  host.close(new Error('Killed'))
  await expect(waiting).rejects.toThrow('Killed')
  await expect(host.call('hang', [])).rejects.toThrow('Killed')
})
