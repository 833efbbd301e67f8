import { expect, it } from 'vitest'
import { isInstalled, run } from './programs'

it('gives arguments and input to the program as they are', async () => {
  const script = 'process.stdin.pipe(process.stdout); console.error(process.argv[1]); process.exitCode = 3'
  const result = await run(process.execPath, ['-e', script, '--', '$HOME "`x`" *'], { input: 'ü漢' })
  expect(result).toEqual({ code: 3, output: 'ü漢', errors: '$HOME "`x`" *' })
})

it('fails when the program is missing or takes too long', async () => {
  await expect(run('no-such-program', [])).rejects.toThrow("no-such-program can't be run")
  const waiting = run(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { timeoutMs: 100 })
  await expect(waiting).rejects.toThrow('was ended by its timeout')
})

it('finds programs on the search path', () => {
  expect([isInstalled('sh'), isInstalled('no-such-program'), isInstalled('')]).toEqual([true, false, false])
})
