// The encodings of TeX's fonts: the character of each code, in order. A blank stands for a code without a glyph.

import { NEGATING_SLASH } from './negated-signs'

const CAPITALS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'
const LETTERS = 'abcdefghijklmnopqrstuvwxyz'
const DIGITS = '0123456789'
/**
 * Eleven characters, so what follows them starts at code 11: "ﬀ" in roman, "α" in mathItalic.
 */
const GREEK_CAPITALS = 'ΓΔΘΛΞΠΣΥΦΨΩ'
/**
 * Sixteen characters for codes 16 to 31, behind the eleven capitals and five other signs.
 */
const ACCENTS_AND_FOREIGN_LETTERS = 'ıȷ`´ˇ˘¯˚¸ßæœøÆŒØ'
const EUROPEAN_ACCENTS = '`´ˆ˜¨˝˚ˇ˘¯˙¸˛'
/**
 * Starts at code 23, behind 13 accents and ten more characters. That puts "␣" at 32, "A" at 65 and
 * the last "-" at 127, so the next string of latin and cyrillic starts at 128.
 */
const EUROPEAN_TEXT = ` 0ıȷﬀﬁﬂﬃﬄ␣!"#$%&’()*+,-./${DIGITS}:;<=>?@${CAPITALS}[\\]^_‘${LETTERS}{|}~-`

/**
 * The strings of an encoding are joined and split by code point, and the place of a character is
 * its code, so one character more or less moves all later codes. Measured sizes are handed out in
 * the same order, skipping blanks: in triangles, "⊲" has code 1 but takes the first size.
 * Replacing a blank with a sign therefore shifts the sizes of all signs behind it.
 */
export const ENCODINGS = {
  roman: [
    `${GREEK_CAPITALS}ﬀﬁﬂﬃﬄ${ACCENTS_AND_FOREIGN_LETTERS}`,
    `/!”#$%&’()*+,-./${DIGITS}:;¡=¿?@${CAPITALS}[“]ˆ˙‘${LETTERS}–—˝˜¨`,
  ],
  smallCapitals: [
    `${GREEK_CAPITALS}↑↓'¡¿${ACCENTS_AND_FOREIGN_LETTERS}`,
    `/!”#$%&’()*+,-./${DIGITS}:;<=>?@${CAPITALS}[“]ˆ˙‘${LETTERS}–—˝˜¨`,
  ],
  typewriter: [
    `${GREEK_CAPITALS}↑↓'¡¿${ACCENTS_AND_FOREIGN_LETTERS}`,
    `␣!"#$%&’()*+,-./${DIGITS}:;<=>?@${CAPITALS}[\\]^_‘${LETTERS}{|}~¨`,
  ],
  latin: [
    `${EUROPEAN_ACCENTS}‚‹›“”„«»–—${EUROPEAN_TEXT}`,
    'ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£',
    'ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖŒØÙÚÛÜÝÞẞàáâãäåæçèéêëìíîïðñòóôõöœøùúûüýþß',
  ],
  cyrillic: [
    `${EUROPEAN_ACCENTS}Ӏ⟨⟩“”˝ˆ˘–—${EUROPEAN_TEXT}`,
    'ҐҒЂЋҺҖҘЉЇҚҠҜӔҢҤЅӨҪЎҮҰҲЏҸҶЄӘЊЁ№¤§ґғђћһҗҙљїқҡҝӕңҥѕөҫўүұҳџҹҷєәњё„«»',
    'АБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯабвгдежзийклмнопрстуфхцчшщъыьэюя',
  ],
  textSymbols: [
    "`´ˆ˜¨˝˚ˇ˘¯˙¸˛‚    „  –— ←→⁀⁀⁀⁀ ⁀␢   $  '  ∗ ,=.⁄",
    `${DIGITS}  ⟨−⟩              ℧ ◯       Ω   ⟦ ⟧↑↓\` ★⚮†       ❧⚭♪               ~═`,
    '˘ˇ˝‶†‡‖‰•℃$¢ƒ₡₩₦₲₱₤℞‽⸘₫™‱¶฿№⁒℮◦℠⁅⁆¢£¤¥¦§¨©ª🄯¬℗®¯°±²³´µ¶·※¹º√¼½¾€',
    `${' '.repeat(22)}×${' '.repeat(31)}÷`,
  ],
  mathItalic: [
    `${GREEK_CAPITALS}αβγδϵζηθικλμνξπρστυϕχψωεϑϖϱςφ↼↽⇀⇁↪↩▹◃`,
    `${DIGITS}.,</>⋆∂${CAPITALS}♭♮♯⌣⌢ℓ${LETTERS}ıȷ℘→⁀`,
  ],
  // The bar at the start of an arrow is drawn before the arrow.
  symbols: [
    `−·×∗÷⋄±∓⊕⊖⊗⊘⊙◯∘•≍≡⊆⊇≤≥⪯⪰∼≈⊂⊃≪≫≺≻←→↑↓↔↗↘≃⇐⇒⇑⇓⇔↖↙∝′∞∈∋△▽${NEGATING_SLASH}|∀∃¬∅ℜℑ⊤⊥ℵ`,
    `${CAPITALS}∪∩⊎∧∨⊢⊣⌊⌋⌈⌉{}⟨⟩|‖↕⇕\\≀√⨿∇∫⊔⊓⊑⊒§†‡¶♣♢♡♠`,
  ],
  largeSymbols: [
    '()[]⌊⌋⌈⌉{}⟨⟩|‖/\\()()[]⌊⌋⌈⌉{}⟨⟩/\\()[]⌊⌋⌈⌉{}⟨⟩/\\/\\⎛⎞⎡⎤⎣⎦⎢⎥⎧⎫⎩⎭⎨⎬⎪⏐⎝⎠⎜⎟⟨⟩',
    '⊔⊔∮∮⊙⊙⊕⊕⊗⊗∑∏∫⋃⋂⊎⋀⋁∑∏∫⋃⋂⊎⋀⋁∐∐ˆˆˆ˜˜˜[]⌊⌋⌈⌉{}√√√√√√√‖↑↓⏞⏞⏟⏟⇑⇓',
  ],
  relations: [
    '⊡⊞⊠□■⋅◊⧫↻↺⇌⇋⊟⊩⊪⊨↠↞⇇⇉⇈⇊↾⇂↿⇃↣↢⇆⇄↰↱⇝↭↫↬≗≿≳⪆⊸∴∵≑≜≾≲⪅⪕⪖⋞⋟≼≦⩽≶‵-≓≒≽≧⩾≷⊏⊐⊳⊲⊵⊴★≬▼▶◀⇢⇠△▲▽≖',
    '⋚⋛⪋⪌¥⇛⇚✓⊻⊼⩞∠∡∢∝⌣⌢⋐⋑⋓⋒⋏⋎⋋⋌⫅⫆≏≎⋘⋙⌜⌝®Ⓢ⋔∔∽⋍⌞⌟✠∁⊺⊚⊛⊝',
  ],
  negations: [
    '≨≩≰≱≮≯⊀⊁≨≩≰≱⪇⪈⋠⋡⋨⋩⋦⋧≰≱⪵⪶⪹⪺⪉⪊≁≇╱╲⊊⊋⊈⊉⫋⫌⫋⫌⊊⊋⊈⊉∦∤∤∦⊬⊮⊭⊯⋭⋬⋪⋫↚↛⇍⇏⇎↮⋇∅∄',
    `${CAPITALS}ˆˆ˜˜ Ⅎ⅁    ℧ð≂ℶℷℸ⋖⋗⋉⋊∣∥∖∼≈≊⪸⪷↶↷ϝϰkℏℏ∍`,
  ],
  triangles: [` ⊲⊴⊳⊵${' '.repeat(35)}‹›‹›    ℧⋈□◇      ⇝⇝⊏⊐`],
} as const

export type Encoding = keyof typeof ENCODINGS
