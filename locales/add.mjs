// Puts rows into the tables of all languages, each at its place. One row a line on standard input, the texts in the
// order of `base/interface-languages.json`:
//   sivu17 | Cancel | 取消 | 取消 | キャンセル
// A row that is there already gets the new texts. A line break is written \n. For a text that has no number yet write
// "new"; it gets the next free one, which is printed.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const languages = JSON.parse(
  readFileSync(join(import.meta.dirname, '../base/interface-languages.json'), 'utf8'),
)
const tables = Object.keys(languages).map((code) => code.replace('_', '-'))
/** Lower numbers have a meaning of old, also those without a row. */
const FIRST_NEW_NUMBER = 2301

const rows = readFileSync(0, 'utf8')
  .split('\n')
  .filter((line) => line.trim())
  .map((line) => line.split('|').map((part) => part.trim()))

let nextNumber = Math.max(FIRST_NEW_NUMBER, ...keysIn('en').map((key) => numberOf(key) + 1))

for (const row of rows) {
  if (row[0] === 'new') {
    row[0] = `sivu${nextNumber++}`
    console.log(row.join(' | '))
  }
  const isComplete = row.length === tables.length + 1 && row.every(Boolean) && /^sivu[1-9]\d*$/.test(row[0])
  if (!isComplete) throw new Error(`Not a key and ${tables.length} texts: ${row.join(' | ')}`)
}

for (const [index, table] of tables.entries()) {
  const path = join(import.meta.dirname, `${table}.ts`)
  const source = readFileSync(path, 'utf8')
  const texts = new Map(
    [...source.matchAll(/^ {2}(sivu\d+):\s*(.*),$/gm)].map(([, key, literal]) => [key, literal]),
  )
  for (const [key, ...languages] of rows) texts.set(key, quote(languages[index]))
  const inOrder = [...texts].sort(([a], [b]) => numberOf(a) - numberOf(b))
  const head = source.slice(0, source.search(/^ {2}sivu\d+:|^}/m))
  writeFileSync(path, `${head}${inOrder.map(([key, literal]) => `  ${key}: ${literal},\n`).join('')}}\n`)
}

const formatter = join(import.meta.dirname, '../node_modules/@biomejs/biome/bin/biome')
execFileSync(process.execPath, [formatter, 'format', '--write', import.meta.dirname])

function keysIn(table) {
  const source = readFileSync(join(import.meta.dirname, `${table}.ts`), 'utf8')
  return [...source.matchAll(/^ {2}(sivu\d+):/gm)].map(([, key]) => key)
}

function quote(text) {
  const mark = text.includes("'") && !text.includes('"') ? '"' : "'"
  return mark + text.replaceAll(mark, `\\${mark}`) + mark
}

function numberOf(key) {
  return Number(key.slice('sivu'.length))
}
