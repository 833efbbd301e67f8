// Judges what the window says in an interface language.
import { escapeRegExp, memoize } from 'es-toolkit'
import {
  type InterfaceLanguage,
  interfaceLanguageCodes,
  interfaceLanguages,
} from '../../base/interface-languages'
import { localeTables } from '../../locales'
import { findForeignSigns } from '../../locales/testing/foreign-signs'

/** What stands where a text was not looked up or filled in. */
const RAW = /sivu\d+|\{\{|\}\}|\[object |\bundefined\b|\bNaN\b/

/** They stay the same: languages in their own script, and a program's files. */
const names = new Set([...Object.values(interfaceLanguages).map(({ name }) => name), 'Word'])
const ANY_NAME = new RegExp([...names].map(escapeRegExp).join('|'), 'g')

/** Says what is wrong with the text, which may also be a name or a title that the user gave. */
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

/** With too little beside its placeholders, a row would match anything. */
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
