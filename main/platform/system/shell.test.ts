import { afterEach, expect, it } from 'vitest'
import { StandInProgram } from '../testing/stand-in-program'
import { createShell } from './shell'

let opener: StandInProgram
afterEach(() => opener.dispose())

it('hands over the target as one argument in which nothing is run', async () => {
  opener = new StandInProgram('xdg-open')
  const target = 'https://site.example/?a=1&b="$(touch x)"; c\'|`d`'
  await createShell().open(target)
  expect(opener.args).toEqual([target])
})

it('says that nothing opens the target', async () => {
  opener = new StandInProgram('xdg-open', { code: 3 })
  await expect(createShell().open('odd:thing')).rejects.toThrow('nothing that opens "odd:thing"')
})

it('takes no options for a target', async () => {
  opener = new StandInProgram('xdg-open')
  await expect(createShell().open('--version')).rejects.toThrow('neither an address nor a full path')
})
