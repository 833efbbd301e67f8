// Every text that the window shows stands in all tables, and calls name the row that they mean.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { interfaceLanguageCodes } from '../base/interface-languages'
import { localeTables } from '.'
import type { LocaleTable, TextKey } from './table'
import { findForeignSigns } from './testing/foreign-signs'

const tables = Object.values(localeTables)
/**
 * Keeps the order in which the table lists its keys, which the order test below relies on.
 */
const keysOf = (table: LocaleTable) => Object.keys(table).filter((key) => key !== '$metadata') as TextKey[]

const uiFolder = join(import.meta.dirname, '../ui')
/**
 * Takes .ts and .tsx files at any depth. The lookbehind drops Button.test.tsx but keeps
 * Button.tsx.
 */
const sources = readdirSync(uiFolder, { recursive: true, encoding: 'utf8' })
  .filter((path) => /(?<!\.test)\.tsx?$/.test(path))
  .map((path) => ({ path, code: readFileSync(join(uiFolder, path), 'utf8') }))

/** A quoted key, and the quoted text after it, which is its Simplified Chinese row: `t('sivu17', '取消')`. */
const USE =
  /(['"`])(?<key>sivu\d+)\1(?:,\s*(?:\w+:\s*)?(?!['"`](?:sivu\d|#))(?<text>'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|`(?:[^`\\]|\\.)*`))?/g
/**
 * The text stays undefined when no quoted text follows the key, or when what follows is another
 * key or starts with #.
 */
const uses = sources.flatMap(({ path, code }) =>
  [...code.matchAll(USE)].map(({ groups }) => ({ path, key: groups?.key as TextKey, text: groups?.text })),
)

test('keys used in the code have a row', () => {
  // Without this, a pattern or folder that finds nothing would let the next check pass on an empty
  // list.
  expect(uses.length).toBeGreaterThan(0)
  expect(uses.filter(({ key }) => !tables.every((table) => table[key]))).toEqual([])
})

test('default texts at the calls are the Simplified Chinese rows', () => {
  // The literal is evaluated before the comparison, so a written \n counts as the line break it
  // stands for.
  const wrong = uses.filter(({ key, text }) => text && unquote(text) !== localeTables.zh[key])
  expect(wrong.map((use) => ({ ...use, row: localeTables.zh[use.key] }))).toEqual([])
})

test('the tables hold the same keys in the order of their numbers, none empty', () => {
  const keys = keysOf(localeTables.en)
  // slice(4) cuts off "sivu", so sivu17 comes before sivu131. Compared as strings they would stand
  // the other way round.
  expect(keys).toEqual(keys.toSorted((a, b) => Number(a.slice(4)) - Number(b.slice(4))))
  for (const table of tables) {
    // Compares the order too, so the check on the English table holds for the others.
    expect(keysOf(table)).toEqual(keys)
    expect(keys.filter((key) => !table[key].trim())).toEqual([])
  }
})

test('a row has the same placeholders in all languages', () => {
  // Sorted, because a translation may move its placeholders. Repeats count: a row with {{n}} once
  // differs from one with {{n}} twice.
  const placeholders = (text: string) => (text.match(/\{\{\w+\}\}/g) ?? []).sort().join(' ')
  const differ = keysOf(localeTables.en).filter(
    (key) => new Set(tables.map((table) => placeholders(table[key]))).size > 1,
  )
  expect(differ).toEqual([])
})

test('no row holds signs of another language', () => {
  const namedInOwnScript = ['sivu568', 'sivu571']
  const strange = interfaceLanguageCodes.flatMap((language) => {
    const table = localeTables[language]
    // The set of signs for en is empty, so there a single Han character or kana is already
    // reported.
    return keysOf(table)
      .filter((key) => !namedInOwnScript.includes(key))
      .map((key) => ({ language, key, signs: findForeignSigns(table[key], language) }))
      .filter(({ signs }) => signs.length)
  })
  expect(strange).toEqual([])
})

/** What the literal says; the source is our own. */
const unquote = (literal: string): string => new Function(`return ${literal}`)()
