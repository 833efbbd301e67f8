// Cursors that show the colour or the size of the tool.

import { hexToRGBA } from '../../../../../base/pdf/hex-colors'
import { HIGHLIGHT_COLOR_OPACITY, UNDERLINE_COLOR_OPACITY } from '../../../constants'
import type { HandleDirection } from '../shapes'

const GREY = '#74747f'
/**
 * The words GREY and COLOR in the glyphs are placeholders, which `textCursor` replaces.
 */
const MARKER =
  '<path d="M6 12 L14 4 L18 8 L10 16 H6 Z" fill="none" stroke="GREY" stroke-width="1.6"/><rect x="3" y="17.5" width="15" height="3" fill="COLOR"/>'
const UNDERLINE =
  '<path d="M6 3 V10 A4.5 4.5 0 0 0 15 10 V3" fill="none" stroke="GREY" stroke-width="1.8"/><path d="M3 19 H18" stroke="COLOR" stroke-width="2.4"/>'

export const getHighlightWithTextCursor = (color = '') =>
  textCursor(MARKER, hexToRGBA(color, HIGHLIGHT_COLOR_OPACITY))

export const getUnderlineWithTextCursor = (color = '') =>
  textCursor(UNDERLINE, hexToRGBA(color, UNDERLINE_COLOR_OPACITY))

function textCursor(glyph: string, color: string): string {
  const tool = glyph.replaceAll('GREY', GREY).replaceAll('COLOR', color)
  const beam = [
    `<rect x="1.25" width="1" height="13"/>`,
    `<rect width="3.5" height="1"/>`,
    `<rect y="12" width="3.5" height="1"/>`,
  ]
  // The tool is drawn small at the left, and the text beam at the right in the same colour as the
  // tool's mark.
  const image = `<svg xmlns="http://www.w3.org/2000/svg" width="18" height="18"><g transform="translate(0.75 5.25) scale(0.6)">${tool}</g><g transform="translate(11.75 2.5)" fill="${color}">${beam.join('')}</g></svg>`
  // The hotspot is the middle of the beam: 11.75 + 3.5 / 2 = 13.5 across and 2.5 + 13 / 2 = 9
  // down.
  return `${toUrl(image)} 13.5 9, text`
}

/** Returns a ring with this diameter in pixels. */
export function getEraserCursor(diameter: number, ratio: number, isDark: boolean): string {
  // The ring is laid out in units of 1 / `ratio` pixels. A diameter of 20 with a ratio of 2 gives
  // a size of 40, a radius of 19 and a stroke of 2, so the outer edge just touches the image's
  // border and the line is one pixel wide.
  const size = diameter * ratio
  const circle = `<circle cx="${size / 2}" cy="${size / 2}" r="${Math.max(0, (size - ratio) / 2)}" fill="none" stroke="${isDark ? 'white' : 'black'}" stroke-width="${ratio}"/>`
  const image = `<svg xmlns="http://www.w3.org/2000/svg" width="${diameter}" height="${diameter}" viewBox="0 0 ${size} ${size}">${circle}</svg>`
  return `${toUrl(image)} ${diameter / 2} ${diameter / 2}, auto`
}

/**
 * The encoding is necessary, because a # in a colour would otherwise begin a fragment and a double
 * quote would end the URL.
 */
const toUrl = (image: string) => `url("data:image/svg+xml,${encodeURIComponent(image)}")`

/** Rotated boxes get a neutral cursor, because their edges have no fixed directions. */
export function getResizeCursor(direction: HandleDirection, isRotated: boolean): string {
  if (isRotated) return 'move'
  if (direction === 'l' || direction === 'r') return 'ew-resize'
  if (direction === 't' || direction === 'b') return 'ns-resize'
  // Only the corners are left here, and opposite corners share a diagonal.
  return direction === 'tl' || direction === 'br' ? 'nwse-resize' : 'nesw-resize'
}
