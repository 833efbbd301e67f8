// A dark page is a light one behind the filter `invert(0.89) hue-rotate(180deg)` of the viewer's style sheet. Marks are
// painted on the page and pass through that filter too, which turns bright colours dark.
import { hexToRgbArray, type RGB } from '../../../../base/pdf/colors'
import { rgbToHex } from '../../../../base/pdf/hex-colors'

const INVERSION = 0.89
const MIN_CONTRAST = 4.5
const DARKENING_STEP = 0.02
const WHITE: RGB = [1, 1, 1]

/** Returns the colour to paint with, so that writing and lines in it can be read on a dark page. The hue stays. */
export function forDarkPage(color: string): string {
  let painted = hexToRgbArray(color)
  while (contrastOnDarkPage(painted, WHITE) < MIN_CONTRAST)
    painted = painted.map((channel) => Math.max(0, channel - DARKENING_STEP)) as RGB
  return rgbToHex(...(painted.map((channel) => Math.floor(channel * 255)) as RGB))
}

/** The contrast ratio, as WCAG defines it, that two painted colours have behind the filter. */
export function contrastOnDarkPage(one: RGB, other: RGB): number {
  const ratio = (luminance(filtered(one)) + 0.05) / (luminance(filtered(other)) + 0.05)
  return Math.max(ratio, 1 / ratio)
}

/** Half a turn of the hue mirrors each channel at the grey of the same brightness. */
function filtered(color: RGB): RGB {
  const inverted = color.map((channel) => INVERSION + channel * (1 - 2 * INVERSION)) as RGB
  const grey = brightness(inverted)
  return inverted.map((channel) => Math.min(1, Math.max(0, 2 * grey - channel))) as RGB
}

const luminance = (color: RGB) => brightness(color.map(toLinear) as RGB)

const brightness = ([red, green, blue]: RGB) => 0.2126 * red + 0.7152 * green + 0.0722 * blue

const toLinear = (channel: number) =>
  channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
