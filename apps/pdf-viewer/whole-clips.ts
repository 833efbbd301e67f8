// In a worker, Chromium clips drawings at whole pixels, and drops pixels of which less than half lies inside. At some
// zooms, this removed one side of a figure's frame. So clips are extended to include every pixel that they touch.

const HALF_PIXEL = 0.5

const { prototype } = OffscreenCanvasRenderingContext2D
const { clip } = prototype

prototype.clip = function (...[path, rule]: [path?: Path2D | CanvasFillRule, rule?: CanvasFillRule]) {
  if (typeof path !== 'object') clip.call(this, path as never)
  else if (rule === 'evenodd')
    clip.call(this, path, rule) // With this rule, overlapping copies would make holes.
  else clip.call(this, expandPath(path, this.getTransform()))
}

/**
 * Returns a path that is half a pixel larger on each side. It consists of four copies, each moved by half a pixel of
 * the canvas.
 */
function expandPath(path: Path2D, { a, b, c, d }: DOMMatrix): Path2D {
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
