/*
 * Checks the stylesheet's text, without rendering, against the interface languages.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { interfaceLanguages } from '../../../base/interface-languages'

test('languages that are not written in Latin letters have typefaces of their own', () => {
  const css = readFileSync(join(import.meta.dirname, 'theme.css'), 'utf8')
  // `maximize` adds the likely script: "ja" becomes "ja-Jpan-JP" and is kept, "de" becomes
  // "de-Latn-DE" and is dropped.
  const tags = Object.values(interfaceLanguages)
    .map(({ tag }) => tag)
    .filter((tag) => new Intl.Locale(tag).maximize().script !== 'Latn')
  expect(tags.filter((tag) => !css.includes(`[lang="${tag}"]`))).toEqual([])
})
