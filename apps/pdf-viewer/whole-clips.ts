// In a worker, Chromium cuts a clipped drawing off at whole pixels, and drops those of which less than half lies inside. At
// some zooms the frame of a figure lost a side. Here clips reach to the end of every pixel that they touch.

const HALF_PIXEL = 0.5

const { prototype } = OffscreenCanvasRenderingContext2D
const { clip } = prototype

prototype.clip = function (...[path, rule]: [path?: Path2D | CanvasFillRule, rule?: CanvasFillRule]) {
  if (typeof path !== 'object') clip.call(this, path as never)
  else if (rule === 'evenodd')
    clip.call(this, path, rule) // Copies that overlap would be holes.
  else clip.call(this, grown(path, this.getTransform()))
}

/** Four copies, moved by half a pixel of the canvas to each side, cover the path and what is nearest to it. */
function grown(path: Path2D, { a, b, c, d }: DOMMatrix): Path2D {
  const area = a * d - b * c
  if (!area) return path
  const covered = new Path2D()
  for (const x of [-HALF_PIXEL, HALF_PIXEL]) {
    for (const y of [-HALF_PIXEL, HALF_PIXEL]) {
      const [e, f] = [(d * x - c * y) / area, (a * y - b * x) / area]
      covered.addPath(path, { a: 1, b: 0, c: 0, d: 1, e, f })
    }
  }
  return covered
}
