// The sizes and line distances in which a flow may be set, from the best to the tightest.
import { groupBy } from 'es-toolkit'
import { median } from '../../common/pages/statistics'
import type { Flow, Look, Part } from '../model'
import type { Script } from './fonts'

export interface Setting {
  /** The type size as a multiple of the source's. */
  scale: number
  /** The line distance as a multiple of the source's, in addition to `scale`. */
  leading: number
  /** Accepts every text, even if it sticks out, so that a document doesn't fail because of a single flow. */
  isLast?: boolean
}

const LEADING_STEP = 0.03
const SCALE_STEP = 0.01
/** Below this size the type shrinks in larger steps, since such a flow looks different anyway. */
const USUAL_MIN_SCALE = 0.9
const FAST_SCALE_FACTOR = 0.96
const MIN_SCALE = 0.1
/** The line distance for type below that size, which stays readable with tighter lines. */
const MIN_LEADING = 0.94
/** If a paragraph's line distance differs less than this from the usual one for its size, it gets the usual one. */
const SAME_PITCH_TOLERANCE = 0.08
const USUAL_PITCH_EM = 1.2

export function settingsFor({ maxLeading, maxScale }: Script): Setting[] {
  const settings: Setting[] = []
  for (let scale = maxScale; scale > 1; scale -= SCALE_STEP * 2) settings.push({ scale, leading: maxLeading })
  for (let leading = maxLeading; leading > 1; leading -= LEADING_STEP) settings.push({ scale: 1, leading })
  for (let scale = 1; scale > USUAL_MIN_SCALE; scale -= SCALE_STEP)
    settings.push({ scale, leading: 1 - (1 - scale) * 0.3 })
  for (let scale = USUAL_MIN_SCALE; scale > MIN_SCALE; scale *= FAST_SCALE_FACTOR)
    settings.push({ scale, leading: MIN_LEADING })
  settings.push({ scale: MIN_SCALE, leading: MIN_LEADING, isLast: true })
  return settings
}

/** Tells whether a setting enlarges the text, as for a translation that is shorter than its source. */
export const isLoose = ({ scale, leading }: Setting) => scale > 1 || leading > 1

/** Tells whether a setting may be used for a whole page to look even. Smaller type is only for single flows. */
export const isUsualSetting = ({ scale }: Setting) => scale >= USUAL_MIN_SCALE

/** Headings stay as large as they are until the text around them is much smaller. */
export const scaleOf = ({ isHeading }: Look, { scale }: Setting) =>
  isHeading ? Math.min(1, scale / USUAL_MIN_SCALE) : scale

const sizeKey = ({ size }: Look) => Math.round(size * 4)

/** Returns the style of most lines in a flow. Texts of about the same size have the same style. */
export function styleOf({ parts }: Flow): number {
  const lines = new Map<number, number>()
  for (const { paragraph, lineCount } of parts) {
    const key = sizeKey(paragraph.look)
    lines.set(key, (lines.get(key) ?? 0) + lineCount)
  }
  return [...lines].sort(([, a], [, b]) => b - a)[0]?.[0] ?? 0
}

/** The line distances of the source. Paragraphs of the same size usually share theirs. */
export class SourcePitches {
  readonly #usual: Map<number, number>

  constructor(flows: readonly Flow[]) {
    const parts = flows.flatMap((flow) => flow.parts).filter(({ lineCount }) => lineCount > 1)
    this.#usual = new Map(
      Object.entries(groupBy(parts, ({ paragraph }) => sizeKey(paragraph.look))).map(([key, group]) => [
        Number(key),
        median(group.map(ownPitch)),
      ]),
    )
  }

  of(part: Part): number {
    const { look } = part.paragraph
    const usual = this.#usual.get(sizeKey(look)) ?? look.size * USUAL_PITCH_EM
    const isUsual = part.lineCount < 2 || Math.abs(ownPitch(part) / usual - 1) < SAME_PITCH_TOLERANCE
    return isUsual ? usual : ownPitch(part)
  }
}

const ownPitch = ({ firstBaseline, lastBaseline, lineCount }: Part) =>
  (lastBaseline - firstBaseline) / (lineCount - 1)

/** Returns the new line distance. */
export function pitchFor(look: Look, sourcePitch: number, setting: Setting, script: Script): number {
  const size = look.size * scaleOf(look, setting)
  const [least, most] = script.pitchEm
  const wanted = sourcePitch * (size / look.size) * setting.leading
  const loosest = Math.max(size * most, sourcePitch)
  return Math.min(Math.max(wanted, Math.min(size * least, sourcePitch)), loosest)
}
