/*
 * Runs the cover request against a temporary library on disk and checks the returned path together
 * with the files found afterwards. Refused input has to give an empty string and leave the folder
 * tree exactly as it was.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryLibrary } from '../testing/fixtures'
import { coverRequests } from './cover'

const place = temporaryLibrary()
const { 'file.saveFileCover': saveFileCover } = coverRequests
/**
 * The picture's bytes are its own type as text, so reading the stored file back as UTF-8 shows
 * that the right payload was decoded and written.
 */
const picture = (type: string) => `data:${type};base64,${Buffer.from(type).toString('base64')}`

test.each([
  ['/pdf/a/a.pdf', 'image/jpeg', '/pdf/a/cover.jpg'],
  ['/pdf/a/a.pdf', 'image/png', '/pdf/a/cover.png'],
  ['/pdf/a/a.pdf', 'image/gif', '/pdf/a/cover.gif'],
  ['/a.pdf', 'image/png', '/a.pdf.cover.png'], // Documents in the library's root share their folder.
])('the cover of %s as %s is %s', async (path, type, cover) => {
  expect(await saveFileCover(path, picture(type))).toBe(cover)
  expect(readFileSync(join(place.library, cover), 'utf8')).toBe(type)
})

test.each([
  ['/pdf/a/a.pdf', picture('image/webp')],
  ['/pdf/a/a.pdf', 'data:image/png,text'],
  ['/../../a.pdf', picture('image/png')],
  ['', picture('image/png')],
])('the cover of %j from %j is refused', async (path, dataUrl) => {
  mkdirSync(join(place.library, 'pdf', 'a'), { recursive: true })
  const before = readdirSync(place.root, { recursive: true })
  expect(await saveFileCover(path, dataUrl)).toBe('')
  expect(readdirSync(place.root, { recursive: true })).toEqual(before)
})
