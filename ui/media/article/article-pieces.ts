// At the end of a sentence where there is one, else between words, else anywhere: recognised speech can lack both.
const PIECE =
  /[\s\S]{1500}(?:[\s\S]{0,500}?(?:[.!?…]["'”’)\]]*\s+|[。！？]["'”’）]*)|[\s\S]{0,100}?\s|)|[\s\S]+/gu

/** Cuts a text of any length into pieces of some 2,000 characters, which the browser lays out only near the view. */
export const cutArticle = (text: string): string[] => text.match(PIECE) ?? []
