// Checks the texts of the window in an interface language.
import { escapeRegExp, memoize } from 'es-toolkit'
import {
  type InterfaceLanguage,
  interfaceLanguageCodes,
  interfaceLanguages,
} from '../../base/interface-languages'
import { localeTables } from '../../locales'
import { findForeignSigns } from '../../locales/testing/foreign-signs'

/** Traces of a text that was not looked up, or whose placeholders were not filled in. */
const RAW = /sivu\d+|\{\{|\}\}|\[object |\bundefined\b|\bNaN\b/

/** Names that are the same in every language: those of the languages themselves, and Word. */
const names = new Set([...Object.values(interfaceLanguages).map(({ name }) => name), 'Word'])
const ANY_NAME = new RegExp([...names].map(escapeRegExp).join('|'), 'g')

/** Returns what is wrong with a text, or undefined. The text may also be the user's, such as a title. */
export const findTextFault = memoize(
  ({ text, language }: { text: string; language: InterfaceLanguage }): string | undefined => {
    if (RAW.test(text)) return `"${text}" is not filled in`
    if (names.has(text)) return undefined
    const signs = findForeignSigns(text.replace(ANY_NAME, ''), language)
    if (signs.length) return `"${text}" has foreign signs: ${signs.join('')}`
    if (isRowOf(text, language)) return undefined
    const other = interfaceLanguageCodes.find((code) => isRowOf(text, code))
    return other && `"${text}" is a text in ${interfaceLanguages[other].name}`
  },
  { getCacheKey: ({ text, language }) => `${language} ${text}` },
)

function isRowOf(text: string, language: InterfaceLanguage): boolean {
  const { plain, patterns } = rowsOf(language)
  return plain.has(text) || patterns.some((pattern) => pattern.test(text))
}

const PLACEHOLDER = /\{\{\w+\}\}/

/** A row with fewer letters beside its placeholders would match almost any text. */
const MIN_FIXED_LETTERS = 4

const rowsOf = memoize((language: InterfaceLanguage) => {
  const rows = Object.values(localeTables[language]).filter((row) => typeof row === 'string')
  const filled = rows
    .map((row) => row.split(PLACEHOLDER))
    .filter(
      (parts) => parts.length > 1 && (parts.join('').match(/\p{Letter}/gu) ?? []).length >= MIN_FIXED_LETTERS,
    )
  return {
    plain: new Set(rows.map((row) => row.trim())),
    patterns: filled.map((parts) => new RegExp(`^${parts.map(escapeRegExp).join('.+')}$`, 's')),
  }
})
