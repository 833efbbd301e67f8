// Lets a word break that would make its column much wider than on paper, such as an address on the web. Shorter words stay
// whole, because fonts are often wider here than those of the author.

/** Languages without spaces between words come later in Unicode. */
const LONG_WORD = /[!-\u05ff]{30}/

export function breakLongWords(wrapper: Element) {
  for (const paragraph of wrapper.querySelectorAll('td p'))
    if (LONG_WORD.test(paragraph.textContent)) paragraph.classList.add('docx-long-word')
}
