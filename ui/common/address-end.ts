// Tells where a web address ends in Chinese, Japanese and Korean text, which has no spaces.

const SIGN = /[\u2014\u2018-\u201d\u2026\u3000-\u303f\uff00-\uff65]/
const LETTER = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** Addresses can contain such letters, but hardly ever in the middle of a word or directly behind the host. */
export function isSentence(character: string, before: string): boolean {
  if (SIGN.test(character)) return true
  if (!LETTER.test(character)) return false
  if (/[a-z\d]$|^(?:https?:\/\/)?[^/]+\/$/i.test(before)) return true
  return /\p{Script=Hiragana}/u.test(character) && /[^/]\/$/.test(before) && !before.endsWith('/wiki/')
}

export const containsSentence = (address: string): boolean =>
  [...address].some((character, index, all) => isSentence(character, all.slice(0, index).join('')))
