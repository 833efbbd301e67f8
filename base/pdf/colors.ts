import type { AnnotationType } from './types'

/** Red, green and blue, from 0 to 1. */
export type RGB = [red: number, green: number, blue: number]

const YELLOW = '#ffd400'

export function hexToRgbArray(color: string): RGB {
  const digits = (color || YELLOW).replace('#', '')
  const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.padEnd(6, '0')
  return [0, 2, 4].map((start) => (Number.parseInt(long.slice(start, start + 2), 16) || 0) / 255) as RGB
}

/** On the page, whether it is shown light or dark, or exported. */
export const HIGHLIGHT_FILL_OPACITY = 0.4

/** Marks are written in a paler colour instead of a transparent one: not every program knows the latter. */
const opacities: Partial<Record<AnnotationType, number>> = {
  highlight: HIGHLIGHT_FILL_OPACITY,
  underline: 0.8,
  note: 0.6,
}

export const getAnnotationExportColor = ({ type, color }: { type: AnnotationType; color: string }): RGB =>
  blendRgbWithWhite(hexToRgbArray(color), opacities[type] ?? 1)

const blendRgbWithWhite = (color: RGB, opacity: number) =>
  color.map((channel) => channel * opacity + (1 - opacity)) as RGB
