/*
 * Builds small PDFs, edits their bytes, and checks that `readStoredFacts` either agrees with the
 * engine or returns undefined. Apart from the samples, the tests share one file at `path`:
 * `makePdf` writes it afresh, then `change` or a damage function alters it, so they must run one
 * after another. Files are handled as Latin-1, where one character is one byte, so string lengths
 * serve as file positions.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deflateSync } from 'node:zlib'
import { afterAll, expect, test } from 'vitest'
import { makePdf } from '../../testing/pdf-fixture'
import { PdfEngine } from '../pdf-engine'
import { readStoredFacts } from './stored-facts'

const engine = new PdfEngine({ timeoutMs: 60_000, memoryBytes: Infinity })
const folder = mkdtempSync(join(tmpdir(), 'sivu-pdf-file-'))
const path = join(folder, 'a.pdf')
afterAll(() => rmSync(folder, { recursive: true }))

const NAMES = ['Title', 'Author', 'Subject', 'Keywords', 'Creator', 'Producer', 'CreationDate', 'ModDate']

async function expectFactsOfTheEngine(path: string) {
  const { pagesCount, info } = await engine.read(path, { withText: false })
  // Only strings are compared, so the number in `/Author 5` is left out on this side.
  const texts = NAMES.filter((name) => typeof info[name] === 'string').map((name) => [name, info[name]])
  const facts = readStoredFacts(path)
  expect(facts).toEqual({ pagesCount, info: expect.objectContaining(Object.fromEntries(texts)) })
  return facts
}

const samples = 'tests/fixtures/pdf-makers'

// Each sample must be one that `readStoredFacts` can read itself, because undefined fails the
// comparison.
test.each(readdirSync(samples))('knows what the engine knows of %s', async (name) => {
  await expectFactsOfTheEngine(join(samples, name))
})

// The octal code 200 is 0x80, the first of the characters that differ from Latin-1, hence "•"; 240
// is 0xa0, hence "€". In `<414>` the absent last digit counts as 0, which gives 0x41 0x40, "A@".
test.each([
  ['of old', '(\\200 caf\\351 \\240 \\(a\\\\b\\) \\\r\nc\\7(d))', '• café € (a\\b) c\x07(d)'],
  ['in UTF-16', '<FEFF 6807 9898>', '标题'],
  ['in UTF-16 the other way round', '<FFFE07689898>', '标题'],
  ['in UTF-16 that is cut off', '<FEFF 0041 98>', 'A'],
  ['in UTF-8', '(\\357\\273\\277\\347\\233\\256)', '目'],
  ['with names of languages', '<FEFF001B656E001B0041>', 'A'],
  ['that is empty', '()', ''],
  ['with half a byte', '<414>', 'A@'],
])('a text %s', async (_, source, title) => {
  // `#69` is an escaped "i", so the name must be decoded to be found as `Title`.
  makePdf(path, { pages: [''], info: `/T#69tle ${source} /Trapped /False /Author 5` })
  expect((await expectFactsOfTheEngine(path))?.info.Title).toBe(title)
})

/** Appends a change to the file, like programs that leave the rest of it as it is. */
function change(write: (size: number, previous: number) => string) {
  const file = readFileSync(path, 'latin1')
  // Takes the first `startxref`, so the file should hold only one, as it does straight after
  // `makePdf`.
  writeFileSync(path, file + write(file.length, Number(/startxref\s+(\d+)/.exec(file)?.[1])), 'latin1')
}

/**
 * An entry of a table must be exactly 20 bytes long, hence the padding and the space before the
 * line break.
 */
const entry = (position: number) => `${String(position).padStart(10, '0')} 00000 n \n`

test('the newest change counts', async () => {
  makePdf(path, { pages: ['', ''], info: '/Title (old) /Author (gone)' })
  change((size, previous) => {
    const object = '3 0 obj\n<< /Title (new) >>\nendobj\n'
    // The new object starts at the old end of the file, and its table right behind it. The
    // dictionary is replaced as a whole, so the old author is gone too.
    return `${object}xref\n3 1\n${entry(size)}trailer\n<< /Size 11 /Root 1 0 R /Info 3 0 R /Prev ${previous} >>
startxref\n${size + object.length}\n%%EOF\n`
  })
  expect(await expectFactsOfTheEngine(path)).toEqual({ pagesCount: 2, info: { Title: 'new' } })
})

/** Returns a table in the newer form, for objects whose numbers begin with `first`. */
function packedTable(first: number, rows: Buffer, more: string) {
  const data = deflateSync(rows).toString('latin1')
  // `/W [1 2 0]` makes rows of three bytes: one for the kind, two for the position, none for the
  // generation.
  return `30 0 obj\n<< /Type /XRef /W [1 2 0] /Index [${first} 1] /Size 31 /Filter /FlateDecode ${more}
/Length ${data.length} >>\nstream\n${data}\nendstream\nendobj\n`
}

test('a change may hide objects from old programs', async () => {
  makePdf(path, { pages: [''] })
  change((size, previous) => {
    const title = '20 0 obj\n<< /Title (hidden) >>\nendobj\n'
    // The position is split with its high byte first: 1000 becomes 3 and 232.
    const table = packedTable(20, Buffer.from([1, size >> 8, size & 255]), '')
    // The plain table lists no objects, so object 20 can be found only through `/XRefStm`.
    return `${title}${table}xref\n0 0\ntrailer
<< /Size 31 /Root 1 0 R /Info 20 0 R /XRefStm ${size + title.length} /Prev ${previous} >>
startxref\n${size + title.length + table.length}\n%%EOF\n`
  })
  expect(await expectFactsOfTheEngine(path)).toEqual({ pagesCount: 1, info: { Title: 'hidden' } })
})

test.each([
  [1, { pagesCount: 1, info: {} }],
  [16 * 1024 * 1024, undefined],
])('of packed data, %i bytes are unpacked only if they are not too many', (length, facts) => {
  makePdf(path, { pages: [''] })
  change((size, previous) => {
    // The zeros pack into few bytes, but 16 MB of them exceed the limit of 2 MB in `stream.ts`.
    // This table also serves as the trailer, and names no `/Info`, hence the empty `info`.
    const table = packedTable(20, Buffer.alloc(length), `/Root 1 0 R /Prev ${previous}`)
    return `${table}startxref\n${size}\n%%EOF\n`
  })
  expect(readStoredFacts(path)).toEqual(facts)
})

const replaced = (from: string | RegExp, to: string) => (file: string) => file.replace(from, to)

// With `/Count 3`, the two pages add up to 2, which differs from the claim.
test.each([
  ['that begins later', (file: string) => `\n${file}`],
  ['that is cut off', (file: string) => file.slice(0, -40)],
  ['that claims pages', replaced('/Count 2', '/Count 3')],
  [
    'whose pages lead round in a circle',
    replaced('/Count 2 /Kids [7 0 R 9 0 R]', '/Count 1 /Kids [2 0 R     ]'),
  ],
  ['that is encrypted', replaced('/Size', '/Encrypt 4 0 R /Size')],
  ['whose table is shifted', replaced('%PDF-1.7\n', '%PDF-1.7\n% more\n')],
  ['whose information was deleted', replaced(/(xref\n(?:.*\n){4}\d+ \d+ )n/, '$1f')],
  ['that nests without end', replaced('/Kids [', `/Kids ${'['.repeat(100_000)}`)],
])('the engine is left a document %s', (_, damage) => {
  makePdf(path, { pages: ['', ''] })
  const file = readFileSync(path, 'latin1')
  // A replacement that matches nothing returns the file unchanged, which would test no damage at
  // all.
  expect(damage(file)).not.toBe(file)
  writeFileSync(path, damage(file), 'latin1')
  expect(readStoredFacts(path)).toBeUndefined()
})
