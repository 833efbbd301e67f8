/** Charts use six strengths of the ink colour, ordered so that neighbours differ clearly. */
const STRENGTHS = [100, 56, 24, 78, 40, 12]

const shades = STRENGTHS.map((part) => `color-mix(in srgb, var(--ink) ${part}%, var(--paper))`)

export const BAR_COLOR = shades[3] as string

/** Repeats the colours when there are more slices. */
export const sliceColor = (index: number, colorCount = shades.length) => shades[index % colorCount] as string
