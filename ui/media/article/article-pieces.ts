// Cuts at the end of a sentence if possible, or else between words or anywhere: recognised speech can lack both.
const PIECE =
  /[\s\S]{1500}(?:[\s\S]{0,500}?(?:[.!?…]["'”’)\]]*\s+|[。！？]["'”’）]*)|[\s\S]{0,100}?\s|)|[\s\S]+/gu

/**
 * Cuts a text into pieces of some 2,000 characters, so that the browser can skip the layout of pieces far from the
 * view.
 */
export const cutArticle = (text: string): string[] => text.match(PIECE) ?? []
