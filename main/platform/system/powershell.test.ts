import { expect, it } from 'vitest'
import type { ProgramResult } from '../programs'
import { runPowerShell } from './powershell'

const encode = (text: string) => Buffer.from(text).toString('base64')
const answering = (answer: Partial<ProgramResult>) => {
  const call = { script: '', input: '' }
  const run = async (_program: string, args: string[], options: { input?: string } = {}) => {
    call.script = Buffer.from(args.at(-1) ?? '', 'base64').toString('utf16le')
    call.input = options.input ?? ''
    return { code: 0, output: '', errors: '', ...answer }
  }
  return { call, run }
}

it('keeps the text out of the script and out of the reach of code pages', async () => {
  const { call, run } = answering({ output: encode('["漢字"]') })
  expect(await runPowerShell('Set-Clipboard -Value $text', '"; $(x) ü', run)).toEqual(['漢字'])
  expect(call.script).toContain('Set-Clipboard -Value $text')
  expect(call.input).toBe(encode('"; $(x) ü'))
})

it('throws the error output', async () => {
  const { run } = answering({ code: 1, errors: 'No such file' })
  await expect(runPowerShell('', '', run)).rejects.toThrow('No such file')
})
