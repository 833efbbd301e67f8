// Tells the characters of one language from those of another.
import { range } from 'es-toolkit'
import type { InterfaceLanguage } from '../../base/interface-languages'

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

const signs: Record<InterfaceLanguage, Set<string>> = {
  en: new Set(),
  zh: signsOf('gbk', [0xb0, 0xf8], [0xa1, 0xff]),
  zh_tw: signsOf('big5', [0xa4, 0xfa], [0x40, 0xff]),
  ja: signsOf('shift_jis', [0x82, 0xeb], [0x40, 0xfd]),
}

/** Those that the language doesn't write. */
export const findForeignSigns = (text: string, language: InterfaceLanguage): string[] =>
  (text.match(EAST_ASIAN) ?? []).filter((sign) => !signs[language].has(sign))
