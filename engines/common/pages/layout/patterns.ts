// Patterns of text that tell the kinds of blocks apart.

const FIGURE_WORDS = 'fig(?:ure|ura)?|abb(?:ildung)?|scheme|chart|рис(?:унок)?|图|圖|図|그림'
const TABLE_WORDS = 'tab(?:le(?:au)?|elle|ella|la|ela)?|таблица|表|표'
const CODE_WORDS = 'listing|algorithm'
/** "Figure 3 shows" begins a sentence, "Figure 3. The" and "Figure 3 The" begin captions. */
const caption = (words: string) => {
  const anyCase = words.replace(/(?<!\?)\p{Ll}/gu, (letter) => `[${letter}${letter.toUpperCase()}]`)
  const number = String.raw`(?:[A-Z]?\.?\d+(?:[.-]\d+)*[a-z]?|[IVXL]+)`
  return new RegExp(String.raw`^(?:${anyCase})\.?\s*${number}(?:\s*[.:：|–—](?!\d)|\s+[\p{Lu}\p{Lo}]|$)`, 'u')
}

export const CAPTION = caption(`${FIGURE_WORDS}|${TABLE_WORDS}|${CODE_WORDS}`)
export const FIGURE_CAPTION = caption(FIGURE_WORDS)
export const TABLE_CAPTION = caption(TABLE_WORDS)
export const CODE_CAPTION = caption(CODE_WORDS)

export const BULLET = /^(?:[•◦▪▫■□●○‣⁃►▶▸✓➢◆◇・]\s*|[–—*∗·⋄◊-]\s+)(?=\S)/u
export const ITEM_NUMBER =
  /^(?:\(?(?:\d{1,2}|[a-z]|[ivx]{1,4})\)\s+|(?:\d{1,2}|[a-z]|[ivx]{1,4})\.\s+|\d{1,2}、|（\d{1,2}）)(?=\S)/u
export const REFERENCE_LABEL = /^\[[\w+]{1,8}\]\s/
/** Matches references also where no heading stands above them, as in some journals. */
export const AUTHOR_AND_YEAR = /^\p{Lu}[\p{L}’'-]+, \p{Lu}\..*\b(1[6-9]|20)\d\d/u
export const EQUATION_NUMBER = /^\((?:[A-Z]\.?)?\d+(?:\.\d+)*[a-z′']?\)$/
/** An entry in a list of symbols: "k = thermal conductivity". */
export const SYMBOL_ENTRY = /^\S{1,4} ?= ?\p{L}{3}/u
/** "Keywords: whales" or "JEL: Q22", which follow each other below an abstract. */
export const LABELED_ENTRY = /^\p{Lu}[\p{L} ]{1,25}[:：]\s?\S/u
export const SECTION_NUMBER =
  /^(?:(?:\d{1,2}|[A-Z])(?:\.\d{1,2})+\.?|\d{1,2}\.?|[IVX]+\.|[A-Z]\.)\s+(?=[\p{L}“"])/u
export const SENTENCE_END = /[.!?:。．！？：؟][)\]"”’」』）]*\d{0,2}$/u
/** Authors of one institute often share the end: "{ann,bo}@sea.org". */
export const EMAIL_LINE = /^[{(]?[\w.+-]+(?:,\s?[\w.+-]+)*[)}]?\s?@[\w.-]+$/
export const STARTS_LOWERCASE = /^\p{Ll}/u
/** An entry of a table of contents ends with a row of dots and its page. */
export const LEADER = /\s*(?:(?:[.·…]\s?){4,}|(?:\s[.·…]){2,})\s*[\p{Nd}ivxlc]+$/u

export const REFERENCES_HEADING =
  /^[\dIVX.\s]*(references?( cited| and notes)?|bibliography|literature( cited)?|works cited|literatur(verzeichnis)?|références|bibliographie|referencias|参\s*考\s*文\s*献|參考文獻)$/i
export const COMMON_HEADING =
  /^(abstract|introduction|conclusions?|acknowledge?ments?|references|bibliography|appendix|摘\s*要|引\s*言|结\s*论|参考文献)$/i
