// The dark glow behind the letters of one line. The browser would draw a `text-shadow` again for each letter, which
// takes many times longer than everything else that a style slider changes.
import { useLayoutEffect, useRef } from 'react'
import { MEDIA_SUBTITLE_FONT_WEIGHT, resolveMediaSubtitleShadowLayers } from '../../../base/subtitles/style'
import type { ResolvedSubtitleStyle } from '../../../base/subtitles/types'
import css from './player.module.css'

/** A blur of at least this width has no visible edges, so a small picture looks the same when it is enlarged. */
const MIN_BLUR_PX = 6

interface CaptionGlowProps {
  line: string
  lineHeightPx: number
  style: ResolvedSubtitleStyle
}

export function CaptionGlow({ line, lineHeightPx, style }: CaptionGlowProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    if (canvas.current) drawGlow(canvas.current, { line, lineHeightPx, style })
  }, [line, lineHeightPx, style])
  return <canvas ref={canvas} className={css.glow} aria-hidden />
}

/** The canvas on which the letters are drawn to make their glow. All lines share it. */
let letters: CanvasRenderingContext2D | null | undefined

function drawGlow(canvas: HTMLCanvasElement, { line, lineHeightPx, style }: CaptionGlowProps) {
  letters ??= document.createElement('canvas').getContext('2d')
  const glow = canvas.getContext('2d')
  if (!glow || !letters) return // Unit tests have no canvas.

  const { renderFontSize, renderStrokeWidth, fontFamily } = style
  const layers = resolveMediaSubtitleShadowLayers(renderFontSize)
  const blurs = layers.map(({ blur }) => blur)
  const margin = Math.max(...blurs)
  const downscale = Math.floor(Math.min(...blurs) / MIN_BLUR_PX)
  const font = `${MEDIA_SUBTITLE_FONT_WEIGHT} ${renderFontSize}px ${fontFamily}`
  letters.font = font
  const { width, fontBoundingBoxAscent, fontBoundingBoxDescent } = letters.measureText(line)
  for (const one of [canvas, letters.canvas]) {
    one.width = Math.ceil((width + 2 * margin) / downscale)
    one.height = Math.ceil((lineHeightPx + 2 * margin) / downscale)
  }
  Object.assign(canvas.style, { width: `${canvas.width * downscale}px`, top: `${-margin}px` })

  letters.scale(1 / downscale, 1 / downscale)
  Object.assign(letters, { font, textAlign: 'center', lineWidth: renderStrokeWidth })
  const centre = (canvas.width * downscale) / 2
  const baseline = margin + (lineHeightPx + fontBoundingBoxAscent - fontBoundingBoxDescent) / 2
  letters.fillText(line, centre, baseline)
  if (renderStrokeWidth) letters.strokeText(line, centre, baseline)

  // The letters themselves are drawn outside the canvas, so that it contains only their shadows.
  glow.shadowOffsetX = canvas.width
  for (const { blur, opacity } of layers.reverse()) {
    glow.shadowBlur = blur / downscale
    glow.shadowColor = `rgb(0 0 0 / ${opacity})`
    glow.drawImage(letters.canvas, -canvas.width, 0)
  }
}
