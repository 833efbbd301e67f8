/*
 * Runs readLetterVariants on a made-up encoding and turns the codes it returns back into glyph
 * names.
 */
import { expect, test } from 'vitest'
import { readLetterVariants } from './letter-variants'

test('variants of letters and digits are read as what one types, and other names are left alone', () => {
  const names = [
    'oneoldstyle',
    'a.sc',
    'egrave.sc',
    't_t',
    'Bsmall',
    'f_f_i',
    'one',
    'a',
    'arrow.alt',
    'c_arrow',
  ]
  // The names take codes 33 to 42 in order, so a code less 33 is the index of its name.
  const encoding = { getArray: () => [33, ...names.map((name) => ({ name }))], get: () => undefined }
  const font = { get: () => encoding, getArray: () => undefined }
  const read = [...readLetterVariants({}, font)].map(([code, text]) => [names[code - 33], text])
  // "c_arrow" is missing because one unknown part drops the whole name.
  expect(Object.fromEntries(read)).toEqual({
    oneoldstyle: '1',
    'a.sc': 'a',
    'egrave.sc': 'è',
    t_t: 'tt',
    Bsmall: 'b',
    f_f_i: 'ffi',
  })
})
