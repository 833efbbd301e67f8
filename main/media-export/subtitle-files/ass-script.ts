// Writes subtitles as ASS scripts, for players and for ffmpeg's own drawing of subtitles.
import { clamp } from 'es-toolkit'
import { normalizeHexColor } from '../../../base/subtitles/colors'
import {
  buildStyledSubtitleBlocks,
  resolveSubtitleBoxMetrics,
  type StyledSubtitleBlock,
} from '../../../base/subtitles/layout'
import { MIN_FONT_SIZE, resolveMediaSubtitleStyle } from '../../../base/subtitles/style'
import type {
  MediaSubtitleRenderProps,
  ResolvedSubtitleStyle,
  SubtitleAnimation,
} from '../../../base/subtitles/types'
import { slideDistance } from '../motion'

const STYLE_FIELDS =
  'Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, ' +
  'StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding'

/** libass fills the box of style 3 with the outline's colour, even if the background is transparent. */
const OUTLINE_ONLY = 1
const OPAQUE_BOX = 3

export function buildAssScript(props: MediaSubtitleRenderProps): string {
  // The `||` also replaces a size of 0, so a recording whose size is unknown gets a script of 1280
  // by 720.
  const width = Math.max(2, Math.round(props.width || 1280))
  const height = Math.max(2, Math.round(props.height || 720))
  const style = resolveMediaSubtitleStyle(props.subtitleStyle, height)
  const translationStyle = resolveMediaSubtitleStyle(props.translationSubtitleStyle, height)
  const { maxTextWidthPx } = resolveSubtitleBoxMetrics({
    fontSize: style.renderFontSize,
    frameWidth: width,
    maxWidthPercent: style.maxWidthPercent,
  })
  // Numbered like a numeric keypad: 8 is top centre and 2 bottom centre. The position below is
  // therefore the upper or lower edge of the text, and a bottom cue with more lines grows upwards.
  const alignment = style.anchor === 'top' ? 8 : 2
  const borderStyle = style.backgroundOpacity === 0 ? OUTLINE_ONLY : OPAQUE_BOX
  const x = Math.round((style.xPercent / 100) * width)
  const yFromEdge = (style.yPercent / 100) * height
  // `yPercent` counts from the anchored edge. At a height of 720, 10 percent gives 72 for the top
  // and 648 for the bottom.
  const y = Math.round(style.anchor === 'top' ? yFromEdge : height - yFromEdge)
  const tags = buildAssAnimationTags(style.animationPreset, x, y, height, alignment)

  const events = props.transcriptItems.flatMap(({ start, end, text }) => {
    // Cues without a finite time or a positive length are left out.
    if (!(Number.isFinite(start) && Number.isFinite(end) && end > start)) return []
    const blocks = buildStyledSubtitleBlocks({
      text,
      subtitleMode: props.subtitleMode,
      subtitleStyle: style,
      translationSubtitleStyle: translationStyle,
      frameHeight: height,
      maxTextWidthPx,
    })
    if (!blocks.length) return []
    // `toAssText` switches styles only before later blocks, so a cue that begins with its
    // translation needs that style from the start.
    const styleName = blocks[0]?.kind === 'translation' ? 'Translation' : 'Default'
    return [
      `Dialogue: 0,${toAssTime(start)},${toAssTime(end)},${styleName},,0,0,0,,${tags}${toAssText(blocks)}`,
    ]
  })
  // Wrap style 2 breaks lines only at `\N`, which leaves the line breaks to the blocks built
  // above. Positions and font sizes are in units of `PlayResX` and `PlayResY`, which the renderer
  // scales to the picture.
  return `${[
    '[Script Info]',
    'ScriptType: v4.00+',
    'WrapStyle: 2',
    'ScaledBorderAndShadow: yes',
    `PlayResX: ${width}`,
    `PlayResY: ${height}`,
    '',
    '[V4+ Styles]',
    `Format: ${STYLE_FIELDS}`,
    toStyleLine('Default', style, alignment, borderStyle),
    toStyleLine('Translation', translationStyle, alignment, borderStyle),
    '',
    '[Events]',
    'Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text',
    ...events,
  ].join('\n')}\n`
}

/** Returns the tags at the beginning of every line, which set its position and its animation. */
export function buildAssAnimationTags(
  preset: SubtitleAnimation,
  x: number,
  y: number,
  frameHeight: number,
  alignment: number,
): string {
  const place = `\\an${alignment}\\pos(${x},${y})`
  // These are the timings of `exportMotionAt` in milliseconds, such as 260 and 220 for its fade of
  // 0.26 and 0.22 seconds. Change both together, including the scales of "pop", which repeat
  // `MAX_SCALE`.
  switch (preset) {
    case 'fade':
      return `{${place}\\fad(260,220)}`
    case 'pop':
      return `{${place}\\fad(100,100)\\fscx72\\fscy72\\t(0,200,\\fscx108\\fscy108)\\t(200,320,\\fscx100\\fscy100)}`
    case 'slide-up':
      // `\move` takes the place of `\pos`, because a line can have only one of them. At a height
      // of 720 the cue starts 36 lower, so it rises from 684 to 648.
      return `{\\an${alignment}\\move(${x},${y + slideDistance(frameHeight)},${x},${y},0,320)\\fad(120,100)}`
    default:
      return `{${place}}`
  }
}

/** Returns the color as "&HAABBGGRR", where an alpha of 00 is opaque. */
export function assColor(color: unknown, fallback: string, opacity: number): string {
  // Alpha is the reverse of opacity: 0.32 gives 173, written as AD. An opacity that isn't a finite
  // number counts as opaque.
  const alpha = Math.round((1 - (Number.isFinite(opacity) ? clamp(opacity, 0, 1) : 1)) * 255)
  // The pattern needs six digits, which `normalizeHexColor` has to supply. "#FFD76A" ends up as
  // "6AD7FF".
  const [, red, green, blue] = /#(..)(..)(..)/.exec(normalizeHexColor(color, fallback)) ?? []
  return `&H${alpha.toString(16).padStart(2, '0').toUpperCase()}${blue}${green}${red}`
}

function toStyleLine(
  name: string,
  style: ResolvedSubtitleStyle,
  alignment: number,
  borderStyle: number,
): string {
  const { renderFontSize: size } = style
  const textColor = assColor(style.textColor, '#FFFFFF', 1)
  const shadow = clamp(0.04 * Math.max(MIN_FONT_SIZE, size), 0.6, 2.2)
  // The values must stay in the order of `STYLE_FIELDS`, since ASS matches them by position alone.
  // The -1 switches bold on.
  const fields = [
    ...[name, firstFont(style.fontFamily), size, textColor, textColor],
    ...[assColor(style.strokeColor, '#000000', 1)],
    ...[assColor(style.backgroundColor, '#000000', style.backgroundOpacity)],
    ...[-1, 0, 0, 0, 100, 100, 0, 0, borderStyle],
    ...[Math.max(1, style.renderStrokeWidth), Math.round(shadow * 100) / 100],
    ...[alignment, 20, 20, 20, 1],
  ]
  return `Style: ${fields.join(',')}`
}

/** A style can name only one font. A comma would end the field, and a line break the style. */
function firstFont(fontFamily: string): string {
  // Turns line breaks into spaces first, so that a name broken in the middle survives:
  // `"Noto\nSans", serif` becomes `Noto Sans`.
  const [first = ''] = fontFamily.replace(/\s+/g, ' ').split(',')
  return first.replace(/^[\s"']+|[\s"']+$/g, '') || 'Arial'
}

/**
 * `\r` changes to the named style for the rest of the line, whereas the position and the fade
 * apply to the whole line.
 */
const toAssText = (blocks: StyledSubtitleBlock[]) =>
  blocks.map(({ lines }) => lines.map(escapeAss).join('\\N')).join('\\N{\\rTranslation}')

/** A backslash can't be escaped. The invisible character after it keeps it from starting a command. */
const escapeAss = (line: string) =>
  line.replace(/[\\{}]/g, (character) => (character === '\\' ? '\\\u2060' : `\\${character}`))

/** Returns a time such as "1:02:03.45", rounded down. */
function toAssTime(seconds: number): string {
  const time = Math.max(0, seconds)
  const whole = Math.floor(time)
  // Rounding up could give 100 hundredths, which don't fit into two digits: 1.9996 has to become
  // 1.99.
  const hundredths = Math.floor((time - whole) * 100)
  const [minutes, rest, cc] = [Math.floor(whole / 60) % 60, whole % 60, hundredths].map((part) =>
    String(part).padStart(2, '0'),
  )
  return `${Math.floor(whole / 3600)}:${minutes}:${rest}.${cc}`
}
