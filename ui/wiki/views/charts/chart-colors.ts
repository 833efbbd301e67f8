/** Charts are drawn in ink: six strengths, in an order in which neighbours differ. */
const STRENGTHS = [100, 56, 24, 78, 40, 12]

const shades = STRENGTHS.map((part) => `color-mix(in srgb, var(--ink) ${part}%, var(--paper))`)

export const BAR_COLOR = shades[3] as string

/** More slices than colours start again with the first. */
export const sliceColor = (index: number, colorCount = shades.length) => shades[index % colorCount] as string
