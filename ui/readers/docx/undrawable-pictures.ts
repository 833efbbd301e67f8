// Replaces pictures that the browser cannot show, which are mostly in the vector formats of Windows and of old Macs.
import type { TextPair } from '../../common/texts'
import { pixels } from './export/inline-html'
import { placeholder } from './placeholder'

const MISSING_PICTURE: TextPair = ['sivu5443', '此图片无法在这里显示']

/**
 * The first characters of PNG, JPEG, GIF, BMP, WebP, SVG and icon files in Base64. The type that a Word file gives for a
 * picture is often wrong or missing.
 */
const DRAWABLE = /^data:[^,]*,(?:iVBORw|\/9j\/|R0lGOD|Qk|UklGR|PHN2Zy|PD94bW|77u\/|AAABAA)/

export function replaceUndrawablePictures(pages: Document) {
  for (const picture of pages.querySelectorAll<HTMLElement | SVGElement>('.docx img, .docx image')) {
    if (DRAWABLE.test(picture.getAttribute('src') ?? picture.getAttribute('href') ?? '')) continue
    const drawing = picture.closest('svg') ?? picture
    const { width, height } = drawing.style
    drawing.replaceWith(placeholder(MISSING_PICTURE, { width: inPixels(width), height: inPixels(height) }))
  }
}

const PIXELS_PER_UNIT: Record<string, number> = { pt: 96 / 72, in: 96 }
const inPixels = (length: string) => pixels(length) * (PIXELS_PER_UNIT[length.slice(-2)] ?? 1)
