// Lays cards out and draws them. This runs in a hidden page, so that fonts, text widths and drawing are the same as in
// the player.
import { hexToRgbaString, normalizeHexColor } from '../../../base/subtitles/colors'
import { buildStyledSubtitleBlocks, resolveSubtitleBoxMetrics } from '../../../base/subtitles/layout'
import {
  MEDIA_SUBTITLE_FONT_WEIGHT,
  resolveMediaSubtitleShadowLayers,
  resolveMediaSubtitleStyle,
} from '../../../base/subtitles/style'
import type { CardBlock, CardLayout, CardRequest } from './card-layout'

/** The value that browsers use for outlined text in a page. A canvas has another default. */
const MITER_LIMIT = 4

let measuring = createContext(1, 1, '')

/** The layout of a text is null when nothing of the text is shown. */
function layOutCards({ texts, frame, language, ...styles }: CardRequest): (CardLayout | null)[] {
  measuring = createContext(1, 1, language)
  const style = resolveMediaSubtitleStyle(styles.subtitleStyle, frame.height)
  const { paddingX, paddingY, borderRadius, maxTextWidthPx } = resolveSubtitleBoxMetrics({
    fontSize: style.renderFontSize,
    frameWidth: frame.width,
    maxWidthPercent: style.maxWidthPercent,
  })
  return texts.map((text) => {
    const blocks = buildStyledSubtitleBlocks({
      text,
      ...styles,
      measure,
      maxTextWidthPx,
      frameHeight: frame.height,
    }).map(
      ({ lines, lineHeightPx, style }): CardBlock => ({
        lines,
        lineHeight: lineHeightPx,
        fontSize: style.renderFontSize,
        fontFamily: style.fontFamily,
        textColor: normalizeHexColor(style.textColor, '#FFFFFF'),
        strokeColor: normalizeHexColor(style.strokeColor),
        strokeWidth: style.renderStrokeWidth,
      }),
    )
    if (!blocks.length) return null
    const textWidth = Math.max(
      ...blocks.flatMap(({ lines, fontSize, fontFamily }) =>
        lines.map((line) => measure(line, fontSize, fontFamily)),
      ),
    )
    const textHeight = blocks.reduce((height, block) => height + block.lines.length * block.lineHeight, 0)
    return {
      // An even width puts the letters on the same pixels as in the player.
      boxWidth: 2 * Math.round(textWidth / 2 + paddingX),
      boxHeight: textHeight + 2 * paddingY,
      margin: Math.max(...blocks.map(widthOfGlow)),
      paddingY,
      borderRadius,
      language,
      background: hexToRgbaString(style.backgroundColor, style.backgroundOpacity),
      blocks,
    }
  })
}

/** Returns a PNG file in base64. */
function drawCard({ boxWidth, boxHeight, margin, ...card }: CardLayout): string {
  const [width, height] = [boxWidth + 2 * margin, boxHeight + 2 * margin]
  const context = createContext(width, height, card.language)
  context.fillStyle = card.background
  context.beginPath()
  context.roundRect(margin, margin, boxWidth, boxHeight, card.borderRadius)
  context.fill()

  let top = margin + card.paddingY
  for (const block of card.blocks) {
    for (const line of block.lines) {
      const letters = drawLetters(line, block, { width, height, top, language: card.language })
      drawGlow(context, letters, block)
      context.drawImage(letters, 0, 0)
      top += block.lineHeight
    }
  }
  return context.canvas.toDataURL().replace('data:image/png;base64,', '')
}

function drawLetters(
  line: string,
  block: CardBlock,
  { width, height, top, language }: { width: number; height: number; top: number; language: string },
): HTMLCanvasElement {
  const context = createContext(width, height, language)
  setFont(context, block.fontSize, block.fontFamily)
  context.textAlign = 'center'
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText(line)
  const [ascent, descent] = [Math.round(fontBoundingBoxAscent), Math.round(fontBoundingBoxDescent)]
  const baseline = top + Math.floor((block.lineHeight - ascent - descent) / 2) + ascent
  if (block.strokeWidth > 0) {
    context.lineWidth = block.strokeWidth
    context.miterLimit = MITER_LIMIT
    context.strokeStyle = block.strokeColor
    context.strokeText(line, width / 2, baseline)
  }
  context.fillStyle = block.textColor
  context.fillText(line, width / 2, baseline)
  return context.canvas
}

/** Draws the letters outside the picture, so that only their shadows are in it. */
function drawGlow(context: CanvasRenderingContext2D, letters: HTMLCanvasElement, { fontSize }: CardBlock) {
  context.save()
  context.shadowOffsetX = letters.width
  for (const { blur, opacity } of resolveMediaSubtitleShadowLayers(fontSize).reverse()) {
    context.shadowBlur = blur
    context.shadowColor = `rgba(0, 0, 0, ${opacity})`
    context.drawImage(letters, -letters.width, 0)
  }
  context.restore()
}

/** The glow is invisible beyond this distance. */
const widthOfGlow = ({ fontSize }: CardBlock) =>
  Math.max(...resolveMediaSubtitleShadowLayers(fontSize).map(({ blur }) => blur))

function measure(text: string, fontSize: number, fontFamily: string): number {
  setFont(measuring, fontSize, fontFamily)
  return measuring.measureText(text).width
}

function setFont(context: CanvasRenderingContext2D, fontSize: number, fontFamily: string) {
  const size = `${MEDIA_SUBTITLE_FONT_WEIGHT} ${fontSize}px`
  context.font = `${size} sans-serif` // Stays in place if the font family isn't valid CSS.
  context.font = `${size} ${fontFamily}`
}

function createContext(width: number, height: number, language: string): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('The page has no canvas')
  context.lang = language
  return context
}

export default { layOutCards, drawCard }
export type CardPage = { layOutCards: typeof layOutCards; drawCard: typeof drawCard }
