// The subtitles over the picture. They are laid out in a frame of the recording's own size, as in exports, and the
// frame is then scaled to the player.
import { observer } from 'mobx-react-lite'
import { type CSSProperties, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { hexToRgbaString } from '../../../base/subtitles/colors'
import { CueTimeline } from '../../../base/subtitles/cue-timeline'
import {
  buildStyledSubtitleBlocks,
  resolveSubtitleBoxMetrics,
  type StyledSubtitleBlock,
} from '../../../base/subtitles/layout'
import { resolveMediaSubtitleMotionStyle } from '../../../base/subtitles/motion'
import { resolveMediaSubtitleStyle } from '../../../base/subtitles/style'
import type { SubtitleCue } from '../../../base/subtitles/types'
import { useText } from '../../common/texts'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { CaptionGlow } from './caption-glow'
import { textMeasure } from './measure-text'
import type { Playback } from './playback'
import css from './player.module.css'
import { useMediaFrames } from './use-media-frames'

const FPS = 30

/** Sizes in pixels of the recording. */
interface SubtitleFrame {
  width: number
  height: number
  /** The height that determines the letter size, if it isn't that of the frame. */
  styleHeight?: number
  /** Screen pixels for each pixel of the recording. */
  scale: number
}

interface OverlayProps {
  session: MediaSubtitleSession
  playback: Playback
  frame: SubtitleFrame
}

export const SubtitleOverlay = observer(({ session, playback, frame }: OverlayProps) => {
  const t = useText()
  const { element } = playback
  const { cues, styles, subtitleState } = session
  const { width, height, styleHeight = height, scale } = frame
  const timeline = useMemo(() => new CueTimeline(cues), [cues])
  const box = useRef<HTMLDivElement>(null)
  const cue = useCurrentCue(playback, timeline)

  /** Animates the box for the current time without rendering it again. */
  const move = () => {
    if (!element || !cue || !box.current) return
    // A user who pauses at the start of a cue wants to read it, so its animation is skipped.
    const preset = element.paused ? 'none' : styles.subtitleStyle.animationPreset
    const [elapsed, remaining] = [playback.exactTime - cue.start, cue.end - playback.exactTime]
    const motion = resolveMediaSubtitleMotionStyle(preset, elapsed * FPS, remaining * FPS, FPS)
    box.current.style.opacity = String(motion.opacity)
    box.current.style.transform = `translateY(${motion.translateY}px) scale(${motion.scale})`
  }
  useLayoutEffect(move)
  useMediaFrames(element, move)

  const { subtitleMode, showSubtitle } = subtitleState
  const layout = useMemo(() => {
    const style = resolveMediaSubtitleStyle(styles.subtitleStyle, styleHeight)
    const { renderFontSize: fontSize, maxWidthPercent } = style
    const metrics = resolveSubtitleBoxMetrics({ fontSize, frameWidth: width, maxWidthPercent })
    const blocks = buildStyledSubtitleBlocks({
      text: cue?.text ?? '',
      subtitleMode,
      ...styles,
      frameHeight: styleHeight,
      maxTextWidthPx: metrics.maxTextWidthPx,
      measure: textMeasure(),
    })
    return { style, metrics, blocks }
  }, [cue?.text, subtitleMode, styles, width, styleHeight])

  if (!showSubtitle || !layout.blocks.length) return null
  const { style, metrics, blocks } = layout
  const holder: CSSProperties = {
    left: `${style.xPercent}%`,
    // In a small player the controls would cover the last line.
    ...(style.anchor === 'top'
      ? { top: `${style.yPercent}%` }
      : { bottom: `max(${style.yPercent}%, var(--controls-room, 0px) / ${scale || 1})` }),
    width: Math.min(width, (width * style.maxWidthPercent) / 100 + 2 * metrics.paddingX),
  }
  return (
    <section aria-label={t('sivu609', '字幕')} className={css.overlay}>
      <div className={css.frame} style={{ width, height, scale }}>
        <div className={css.holder} style={holder}>
          <div
            ref={box}
            className={css.caption}
            style={{
              padding: `${metrics.paddingY}px ${metrics.paddingX}px`,
              borderRadius: metrics.borderRadius,
              background: hexToRgbaString(style.backgroundColor, style.backgroundOpacity),
            }}
          >
            {blocks.map((block) => (
              <CaptionBlock key={block.kind} block={block} />
            ))}
          </div>
        </div>
      </div>
    </section>
  )
})

function CaptionBlock({ block: { lines, lineHeightPx, style } }: { block: StyledSubtitleBlock }) {
  return (
    <div
      style={{
        color: style.textColor,
        fontSize: style.renderFontSize,
        lineHeight: `${lineHeightPx}px`,
        fontFamily: style.fontFamily,
        WebkitTextStroke: `${style.renderStrokeWidth}px ${style.strokeColor}`,
      }}
    >
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have no other identity
        <div key={index} className={css.line}>
          <CaptionGlow line={line} lineHeightPx={lineHeightPx} style={style} />
          {`${line}\n`}
        </div>
      ))}
    </div>
  )
}

/** Renders the component again only when the cue changes. */
function useCurrentCue(playback: Playback, timeline: CueTimeline<SubtitleCue>): SubtitleCue | undefined {
  const [cue, setCue] = useState<SubtitleCue>()
  const update = () => setCue(timeline.at(playback.exactTime))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the exact time changes with the start
  useLayoutEffect(update, [playback, playback.startTime, timeline])
  useMediaFrames(playback.element, update)
  return cue
}
