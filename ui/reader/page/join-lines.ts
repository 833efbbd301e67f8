/** Chinese and Japanese are written without blanks, and so is their punctuation. */
const UNSPACED = '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\u3000-\\u303f\\uff00-\\uffef]'
const lineEnd = new RegExp(`(?<=\\p{L})-\\n(?=\\p{Ll})|(?<=${UNSPACED})\\n|\\n(?=${UNSPACED})`, 'gu')

/** One running text out of lines as they stand on a page. */
export const joinLines = (lines: readonly string[]): string =>
  lines.join('\n').replace(lineEnd, '').replaceAll('\n', ' ')
