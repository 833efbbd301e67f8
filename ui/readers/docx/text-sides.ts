// Puts text and borders on the sides that a Word file means. It calls the side where a line or a row begins "left", which
// is the right side if the text or the table runs from right to left.

const SIDES: Record<string, string> = { left: 'start', right: 'end' }

export function placeTextSides(wrapper: Element) {
  const paragraphs = [...wrapper.querySelectorAll<HTMLElement>('p[style*="direction: rtl"]')]
  // All are read before any is changed, so that the styles are calculated once.
  const alignments = paragraphs.map((paragraph) => getComputedStyle(paragraph).textAlign)
  for (const [index, { style }] of paragraphs.entries()) {
    const side = SIDES[alignments[index] ?? '']
    if (side) style.textAlign = side
  }
  for (const { style } of wrapper.querySelectorAll<HTMLElement>('table[style*="direction: rtl"] > tr > td')) {
    for (const part of ['border', 'padding']) {
      const [left = '', right = ''] = ['left', 'right'].map((side) =>
        style.getPropertyValue(`${part}-${side}`),
      )
      style.setProperty(`${part}-left`, right)
      style.setProperty(`${part}-right`, left)
    }
  }
}
