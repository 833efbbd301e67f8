// Draws text boxes of other programs that have no appearance of their own, as other viewers do. The engine would draw
// only the text, on one line and as small as that takes.

interface TextBox {
  text: string
  /** In points, as all lengths here. */
  width: number
  height: number
  fontSize: number
  /** 0 for the left, 1 for the middle, 2 for the right. */
  alignment: unknown
  borderWidth: number
  /** From 0 to 255; null for a transparent box. */
  background: ArrayLike<number> | null
  /** The colour of the text and of the border. */
  color: ArrayLike<number>
  fontName: string
  /** Returns the width for a font size of 1000. */
  measure(text: string): number
  encode(text: string): string
}

const LINE_HEIGHT = 1.2
const ASCENT = 0.95
const PADDING = 1

/** Returns the operators of the page's description. */
export function drawTextBox(box: TextBox): string {
  const { width, height, fontSize, borderWidth, background, fontName } = box
  const color = toOperands(box.color)
  const inset = borderWidth + PADDING
  const widthOf = (text: string) => (box.measure(text) * fontSize) / 1000
  const lines = wrapText(box.text, (line) => widthOf(line) <= width - 2 * inset)
  const frame = (by: number) => `${by} ${by} ${width - 2 * by} ${height - 2 * by} re`
  return [
    ...(background ? [`${toOperands(background)} rg`, `${frame(0)} f`] : []),
    ...(borderWidth > 0 ? [`${color} RG ${borderWidth} w`, `${frame(borderWidth / 2)} S`] : []),
    `${frame(borderWidth)} W n`,
    `BT ${color} rg /${fontName} ${fontSize} Tf`,
    ...lines.map((line, index) => {
      const room = width - 2 * inset - widthOf(line)
      const left = inset + room * ((Number(box.alignment) || 0) / 2)
      const baseline = height - inset - fontSize * (ASCENT + index * LINE_HEIGHT)
      return `1 0 0 1 ${toNumber(left)} ${toNumber(baseline)} Tm <${box.encode(line)}> Tj`
    }),
    'ET',
  ].join('\n')
}

const toNumber = (value: number) => value.toFixed(3) // PDF doesn't allow exponents.
const toOperands = (color: ArrayLike<number>) =>
  Array.from(color, (channel) => toNumber(channel / 255)).join(' ')

/** Ends lines between words, also in Chinese. A word that is too long is cut. */
function wrapText(text: string, fits: (line: string) => boolean): string[] {
  return text.split(/\r\n?|\n/).flatMap((paragraph) => {
    const lines = ['']
    for (const segment of splitWords(paragraph)) {
      const line = lines.at(-1) as string
      if (!line || fits((line + segment).trimEnd())) lines[lines.length - 1] = line + segment
      else if (segment.trim()) lines.push(segment)
      cutLastLine(lines, fits)
    }
    return lines.map((line) => line.trimEnd())
  })
}

const words = new Intl.Segmenter(undefined, { granularity: 'word' })
/** Signs with which no line begins. */
const CLOSING = /^[\p{Pe}\p{Pf}\p{Po}]+$/u

function splitWords(text: string): string[] {
  const parts: string[] = []
  for (const { segment } of words.segment(text)) {
    if (parts.length && CLOSING.test(segment)) parts.push(parts.pop() + segment)
    else parts.push(segment)
  }
  return parts
}

/** Tries only as many letters as a line can hold. The text may be long, and the box narrower than a letter. */
function cutLastLine(lines: string[], fits: (line: string) => boolean) {
  const line = lines.at(-1) as string
  if (line.length < 2 || fits(line.trimEnd())) return
  lines.pop()
  const letters = [...line]
  const between = (start: number, end: number) => letters.slice(start, end).join('')
  for (let start = 0, end = 1; start < letters.length; start = end++) {
    while (end < letters.length && fits(between(start, end + 1).trimEnd())) end++
    lines.push(between(start, end))
  }
}
