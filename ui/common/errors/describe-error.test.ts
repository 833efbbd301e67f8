import { afterEach, expect, test } from 'vitest'
import { CodedError, reasonOf, restoreError, toSentError } from '../../../base/errors/coded-error'
import { decode, encode } from '../../../bridge/wire/encoding'
import { instance } from '../texts'
import { describeError } from './describe-error'

afterEach(() => instance.changeLanguage('en'))

const missing = new CodedError('libraryMissing', { path: '/drive/Books' })
const unpacked = new CodedError('archiveNotUnpacked', {}, { detail: missing })
const overTheWire = (value: unknown) => decode(encode(value).map((frame) => frame))

test.each([
  ['an error', unpacked],
  ['one that crossed the bridge', restoreError(overTheWire(toSentError(unpacked)) as typeof unpacked)],
  ['one within an answer', overTheWire({ error: unpacked })],
  ['the cause of another', new Error('files.json is not loaded', { cause: unpacked })],
  [
    'a failed reply with a fixed message',
    { success: false, message: 'export fail', reason: reasonOf(unpacked) },
  ],
  ['a failed reply with a record', { success: false, error: toSentError(unpacked) }],
  ['the result of a stored task', { errorMessage: unpacked.message, reason: reasonOf(unpacked) }],
])('%s is explained in the language of the moment', async (_, failure) => {
  expect(describeError(failure)).toMatch(/^The archive could not be unpacked: “\/drive\/Books” /)
  await instance.changeLanguage('ja')
  expect(describeError(failure)).toMatch(/^アーカイブを展開できませんでした：「\/drive\/Books」/)
})

test('a text can hold the place of the cause', () => {
  const failed = (detail?: string) =>
    describeError(new CodedError('speechPartFailed', { index: 3 }, { detail }))
  expect([failed('No credit'), failed()]).toEqual([
    'Generation failed for segment 3: No credit',
    'Generation failed for segment 3: Unknown error',
  ])
})

test('whatever has no code keeps its own words', () => {
  const circle = Object.assign(new Error('Round'), { cause: {} })
  circle.cause = circle
  expect([circle, { success: false, error: 'No balance' }, 'Quota', undefined].map(describeError)).toEqual([
    'Round',
    'No balance',
    'Quota',
    '',
  ])
  // A newer version or another program may have stored a code that this version doesn't know.
  expect(describeError({ errorMessage: 'Later', reason: { code: 'constructor', values: {} } })).toBe('Later')
})

test.each([
  ['the words of the system', new Error('ENOSPC: no space left on device, write')],
  [
    'the output of a program',
    new CodedError('archiveNotUnpacked', {}, { detail: 'ERROR: No space left on device' }),
  ],
  ['a reply', { success: false, error: 'ENOSPC: no space left on device, open' }],
])('%s for a full disk are explained', async (_, failure) => {
  expect(describeError(failure)).toMatch(/This computer's disk is full\.$/)
})
