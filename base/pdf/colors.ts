/*
 * Turns the hex colour of an annotation into fractions from 0 to 1, and lightens it for exports by
 * the opacity of its kind.
 */
import { type AnnotationType, annotationKinds } from './annotation-kinds'

/** Red, green and blue, from 0 to 1. */
export type RGB = [red: number, green: number, blue: number]

const YELLOW = '#ffd400'

export function hexToRgbArray(color: string): RGB {
  const digits = (color || YELLOW).replace('#', '')
  // "f80" becomes "ff8800", and "12" becomes "120000".
  const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.padEnd(6, '0')
  return [0, 2, 4].map((start) => (Number.parseInt(long.slice(start, start + 2), 16) || 0) / 255) as RGB
}

export const getAnnotationExportColor = ({ type, color }: { type: AnnotationType; color: string }): RGB =>
  blendRgbWithWhite(hexToRgbArray(color), annotationKinds[type].exportedOpacity)

/**
 * At an opacity of 0.4, a channel of 0 becomes 0.6, while 1 stays 1.
 */
const blendRgbWithWhite = (color: RGB, opacity: number) =>
  color.map((channel) => channel * opacity + (1 - opacity)) as RGB
