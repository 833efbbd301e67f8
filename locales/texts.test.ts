// Every text that the window shows stands in all four tables, and calls name the row that they mean.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import { expect, test } from 'vitest'
import { enLocale } from './en'
import { jaLocale } from './ja'
import type { LocaleTable, TextKey } from './table'
import { zhLocale } from './zh'
import { zhTwLocale } from './zh-tw'

const tables: LocaleTable[] = [enLocale, zhLocale, zhTwLocale, jaLocale]
const keysOf = (table: LocaleTable) => Object.keys(table).filter((key) => key !== '$metadata') as TextKey[]

const uiFolder = join(import.meta.dirname, '../ui')
const sources = readdirSync(uiFolder, { recursive: true, encoding: 'utf8' })
  .filter((path) => /(?<!\.test)\.tsx?$/.test(path))
  .map((path) => ({ path, code: readFileSync(join(uiFolder, path), 'utf8') }))

/** A quoted key, and the quoted text after it, which is its Simplified Chinese row: `t('sivu17', '取消')`. */
const USE =
  /(['"`])(?<key>sivu\d+)\1(?:,\s*(?:\w+:\s*)?(?!['"`](?:sivu\d|#))(?<text>'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|`(?:[^`\\]|\\.)*`))?/g
const uses = sources.flatMap(({ path, code }) =>
  [...code.matchAll(USE)].map(({ groups }) => ({ path, key: groups?.key as TextKey, text: groups?.text })),
)

test('keys used in the code have a row', () => {
  expect(uses.length).toBeGreaterThan(0)
  expect(uses.filter(({ key }) => !tables.every((table) => table[key]))).toEqual([])
})

test('default texts at the calls are the Simplified Chinese rows', () => {
  const wrong = uses.filter(({ key, text }) => text && unquote(text) !== zhLocale[key])
  expect(wrong.map((use) => ({ ...use, row: zhLocale[use.key] }))).toEqual([])
})

test('the tables hold the same keys in the order of their numbers, none empty', () => {
  const keys = keysOf(enLocale)
  expect(keys).toEqual(keys.toSorted((a, b) => Number(a.slice(4)) - Number(b.slice(4))))
  for (const table of tables) {
    expect(keysOf(table)).toEqual(keys)
    expect(keys.filter((key) => !table[key].trim())).toEqual([])
  }
})

test('a row has the same placeholders in all languages', () => {
  const placeholders = (text: string) => (text.match(/\{\{\w+\}\}/g) ?? []).sort().join(' ')
  const differ = keysOf(enLocale).filter(
    (key) => new Set(tables.map((table) => placeholders(table[key]))).size > 1,
  )
  expect(differ).toEqual([])
})

test('no row holds signs of another language', () => {
  const namedInOwnScript = ['sivu568', 'sivu571']
  const strange = languages.flatMap(({ table, signs }) =>
    keysOf(table)
      .filter((key) => !namedInOwnScript.includes(key))
      .map((key) => ({ key, signs: (table[key].match(EAST_ASIAN) ?? []).filter((sign) => !signs.has(sign)) }))
      .filter(({ signs }) => signs.length)
      .map((row) => ({ language: table.$metadata.language, ...row })),
  )
  expect(strange).toEqual([])
})

/** Han characters and kana. */
const EAST_ASIAN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/gu

/** The old encodings of two bytes hold the characters of one language each. */
function signsOf(encoding: string, firstBytes: [number, number], secondBytes: [number, number]): Set<string> {
  const decoder = new TextDecoder(encoding)
  const bytes = range(...firstBytes).flatMap((first) =>
    range(...secondBytes).map((second) => [first, second]),
  )
  return new Set(bytes.map((pair) => decoder.decode(new Uint8Array(pair))))
}

const languages = [
  { table: enLocale, signs: new Set<string>() },
  { table: zhLocale, signs: signsOf('gbk', [0xb0, 0xf8], [0xa1, 0xff]) },
  { table: zhTwLocale, signs: signsOf('big5', [0xa4, 0xfa], [0x40, 0xff]) },
  { table: jaLocale, signs: signsOf('shift_jis', [0x82, 0xeb], [0x40, 0xfd]) },
]

/** What the literal says; the source is our own. */
const unquote = (literal: string): string => new Function(`return ${literal}`)()
