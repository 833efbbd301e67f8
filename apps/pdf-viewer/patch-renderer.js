import { replaceOnce } from '../../scripts/patches.mjs'

/**
 * The engine clips each glyph of a bitmap font to its box. A dash is thinner than a pixel there, and at some zooms no
 * pixel was left of it. The bitmaps fill their boxes, so the clips are of no use.
 */
const glyphsWithoutClips = [
  [
    `    const clip = new Path2D();
    clip.rect(llx, lly, urx - llx, ury - lly);
    this.ctx.clip(clip);
`,
    '',
  ],
]

export const patchRenderer = (source) => replaceOnce(source, glyphsWithoutClips, "The engine's renderer")
