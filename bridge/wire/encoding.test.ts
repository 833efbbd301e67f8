/*
 * Checks that values come back unchanged from `encode` and `decode`, with no socket between them.
 * Most tests send a value through `roundTrip` and look at the result. The table compares with
 * `toStrictEqual`, so a lost undefined or a changed type fails. The other tests call `encode`
 * alone, to see what it leaves untouched and what it refuses.
 */
import { expect, test } from 'vitest'
import { decode, encode } from './encoding'

const roundTrip = (value: unknown) => decode(encode(value))

test.each([
  ['plain data', { a: [1, 'two', null, { b: false }], c: '' }],
  ['nothing', undefined],
  ['null apart from absent in a list', [undefined, null, 1]],
  ['numbers that JSON loses', [Number.NaN, Number.POSITIVE_INFINITY, -0, 12n]],
  ['an invalid and a valid date', [new Date(Number.NaN), new Date(5)]],
  [
    'maps in maps',
    new Map<unknown, unknown>([
      ['a', new Map([[1, new Date(7)]])],
      [{ k: 1 }, new Set([undefined])],
    ]),
  ],
  ['bytes, empty ones too', { a: new Uint8Array([1, 2]), b: [new Uint8Array(), new Uint8Array([3]).buffer] }],
  ['keys that look like ours', { value: new Date(1), length: 2, $: { 0: new Map() } }],
])('%s', (_, value) => expect(roundTrip(value)).toStrictEqual(value))

test('an error keeps its name and message', () => {
  expect(roundTrip({ error: new RangeError('too far') })).toMatchObject({
    error: { name: 'RangeError', message: 'too far' },
  })
})

test('leaves the sender’s objects as they are', () => {
  const value = { at: new Date(3), list: [new Map()] }
  const before = structuredClone(value)
  encode(value)
  expect(value).toStrictEqual(before)
})

// `JSON.parse` makes `__proto__` an own key, which an object literal would not. The date forces a
// repair, so the message is copied and restored instead of passing through as plain JSON.
test('a prototype key in outside data stays data', () => {
  const hostile = JSON.parse('{"__proto__": {"polluted": true}, "at": 1}')
  roundTrip({ ...hostile, when: new Date(0) })
  expect(({} as { polluted?: boolean }).polluted).toBeUndefined()
})

test('a function is refused by name', () => {
  expect(() => encode({ callback: () => 1 })).toThrow('A function cannot cross the bridge')
})
