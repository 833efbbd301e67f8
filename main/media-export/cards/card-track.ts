// Draws all cards of an export as one transparent video, which ffmpeg lays over the film. It covers only the part of
// the frame that the cards touch.
import { setImmediate } from 'node:timers/promises'
import type { Image } from '@napi-rs/canvas'
import { clamp } from 'es-toolkit'
import { CueTimeline } from '../../../base/subtitles/cue-timeline'
import type { MediaSubtitleRenderProps, MediaSubtitleStyle } from '../../../base/subtitles/types'
import { exportMotionAt, MAX_SCALE, slideDistance } from '../motion'
import type { CardLayout } from './card-layout'
import { pictureHead, streamHead } from './picture-stream'
import type { SubtitleCards } from './subtitle-cards'

interface Frame {
  width: number
  height: number
}

export interface Band extends Frame {
  x: number
  y: number
}

const FRAMES_WITHOUT_PAUSE = 1000 // Looking up their cues takes less than a millisecond.

/** How long a film can be after its last cue. ffmpeg treats a longer gap in the track as an error. */
const REST_SECONDS = 24 * 60 * 60

/** Yields one picture for each change of the shown card. */
export async function* drawCardTrack(
  cards: SubtitleCards,
  props: MediaSubtitleRenderProps,
  frame: Frame,
  band: Band,
  framesPerSecond: number,
): AsyncGenerator<Uint8Array> {
  const { createCanvas } = await import('@napi-rs/canvas')
  const context = createCanvas(band.width, band.height).getContext('2d')
  const timeline = new CueTimeline(props.transcriptItems)
  const { subtitleStyle: style } = props
  const lastEnd = props.transcriptItems.reduce((last, { end }) => Math.max(last, end), 0)
  let shown: string | undefined
  let loaded: { card: CardLayout; image: Image } | undefined

  function* picture(seconds: number) {
    // ffmpeg expects straight alpha, which `getImageData` gives and `canvas.data()` doesn't.
    const { data } = context.getImageData(0, 0, band.width, band.height)
    yield pictureHead(data.length, seconds)
    yield new Uint8Array(data.buffer)
  }

  yield streamHead(band)
  for (let number = 0, time = 0; time <= lastEnd; number++, time = number / framesPerSecond) {
    if (number % FRAMES_WITHOUT_PAUSE === 0) await setImmediate()
    const cue = timeline.at(time)
    const card = cue && cards.layoutOf(cue.text)
    const { opacity, scale, translateY } = exportMotionAt(
      style.animationPreset,
      cue ? time - cue.start : 0,
      cue ? cue.end - cue.start : 0,
      frame.height,
    )
    const look = card ? [cue.start, opacity, scale, translateY].join() : ''
    if (look === shown) continue
    shown = look
    context.clearRect(0, 0, band.width, band.height)
    if (card) {
      if (loaded?.card !== card) loaded = { card, image: await cards.load(card) }
      const centre = centreOf(card, style, frame)
      const [width, height] = [loaded.image.width * scale, loaded.image.height * scale]
      const x = Math.round(centre.x - width / 2) - band.x
      const y = Math.round(centre.y - height / 2 + translateY) - band.y
      context.globalAlpha = opacity
      context.drawImage(loaded.image, x, y, width, height)
    }
    yield* picture(time)
  }
  context.clearRect(0, 0, band.width, band.height)
  yield* picture(lastEnd + 1 / framesPerSecond)
  // The track must be longer than the film, because the film's end has to end the export.
  yield* picture(lastEnd + REST_SECONDS)
}

/**
 * Returns the part of the frame that the cards touch. All its numbers are even, as the film's colour format requires.
 */
export function findBand(cards: readonly CardLayout[], style: MediaSubtitleStyle, frame: Frame): Band {
  const scale = style.animationPreset === 'pop' ? MAX_SCALE : 1
  const slide = style.animationPreset === 'slide-up' ? slideDistance(frame.height) : 0
  let [left, right, top, bottom] = [frame.width, 0, frame.height, 0]
  for (const card of cards) {
    const { x, y } = centreOf(card, style, frame)
    const halfWidth = (card.boxWidth / 2 + card.margin) * scale
    const halfHeight = (card.boxHeight / 2 + card.margin) * scale
    left = Math.min(left, x - halfWidth)
    right = Math.max(right, x + halfWidth)
    top = Math.min(top, y - halfHeight)
    bottom = Math.max(bottom, y + halfHeight + slide)
  }
  const horizontal = clipToEven(left, right, frame.width)
  const vertical = clipToEven(top, bottom, frame.height)
  return { x: horizontal.start, width: horizontal.length, y: vertical.start, height: vertical.length }
}

/** Returns the centre of the card's box when no animation moves it. */
function centreOf(card: CardLayout, style: MediaSubtitleStyle, frame: Frame): { x: number; y: number } {
  const fromEdge = (style.yPercent / 100) * frame.height + card.boxHeight / 2
  return {
    x: (style.xPercent / 100) * frame.width,
    y: style.anchor === 'top' ? fromEdge : frame.height - fromEdge,
  }
}

function clipToEven(from: number, to: number, limit: number): { start: number; length: number } {
  const start = clamp(2 * Math.floor(from / 2), 0, limit - 2)
  const end = clamp(2 * Math.ceil(to / 2), start + 2, limit)
  return { start, length: end - start }
}
