import { clamp } from 'es-toolkit'

/** Returns "#RRGGBB" for a color in this form or as "#rgb", and the fallback for everything else. */
export function normalizeHexColor(value: unknown, fallback = '#000000'): string {
  const digits = typeof value === 'string' ? /^#([\da-f]{3}|[\da-f]{6})$/i.exec(value.trim())?.[1] : undefined
  if (!digits) return fallback
  const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  return `#${long.toUpperCase()}`
}

export function hexToRgbaString(color: unknown, opacity: number, fallback = '#000000'): string {
  const value = Number.parseInt(normalizeHexColor(color, fallback).slice(1), 16)
  const alpha = Number.isFinite(opacity) ? clamp(opacity, 0, 1) : 1
  return `rgba(${value >> 16}, ${(value >> 8) & 255}, ${value & 255}, ${alpha})`
}
