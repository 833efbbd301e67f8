import { median } from 'es-toolkit'

/** The part of a PDF engine's font that is needed here. */
interface EngineFont {
  isType3Font?: boolean
  fontMatrix?: number[]
  /** By code. */
  widths?: number[]
}

const sizes = new WeakMap<EngineFont, number>()

/** Returns the real type size at font size 1. Bitmap fonts choose their own unit, which shows in their widths. */
export function realSizeOf(font: EngineFont): number {
  if (!font.isType3Font) return 1
  const known = sizes.get(font) ?? measure(font)
  sizes.set(font, known)
  return known
}

function measure({ fontMatrix: [unit = 1] = [], widths = [] }: EngineFont): number {
  const used = Object.values(widths).filter((width) => width > 0)
  return used.length ? sizeByWidth(median(used) * Math.abs(unit)) : 1
}

/** `usualWidth` is the width of most glyphs at font size 1. */
export const sizeByWidth = (usualWidth: number) =>
  usualWidth > 2 || (usualWidth > 0 && usualWidth < 0.1) ? usualWidth * 2 : 1
