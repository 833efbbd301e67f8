// Corrects cropped pictures. The renderer enlarges them around their centre, so that the visible part would cover the
// text around it.

export function placeCroppedPictures(wrapper: Element) {
  for (const { style } of wrapper.querySelectorAll<HTMLElement>('img[style*="clip-path"]')) {
    const edges = style.clipPath.match(/[\d.]+(?=%)/g)?.map(Number) ?? []
    const [top = 0, right = 100, bottom = 100, left = 0] = edges
    style.transformOrigin = `${fixedPoint(left, 100 - right)}% ${fixedPoint(top, 100 - bottom)}%`
    // A picture that is wider than the page keeps its proportions.
    style.aspectRatio = `${Number.parseFloat(style.width)} / ${Number.parseFloat(style.height)}`
    style.height = 'auto'
    style.objectFit = 'fill'
  }
}

/**
 * Returns the point, in percent, that stays in place when the visible part is enlarged to the size of the whole
 * picture.
 */
const fixedPoint = (before: number, after: number) => (before ? (100 * before) / (before + after) : 0)
