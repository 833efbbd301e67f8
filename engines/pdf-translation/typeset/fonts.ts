// Chooses the fonts of this computer for a translation.
import { createCanvas, GlobalFonts } from '@napi-rs/canvas'
import type { TranslationLanguage } from '../../../base/translation/languages'
import { EngineError } from '../../common/errors'
import { texts } from '../texts'

export interface FontChoice {
  /** Lists of families, as CSS writes them. */
  serif: string
  sans: string
  mono: string
  /** Installed families to choose from by width. Empty for scripts whose width can't be compared with Latin letters. */
  faces: Record<'serif' | 'sans', string[]>
  script: Script
  direction: 'ltr' | 'rtl'
}

export interface Script {
  /** The names on Linux, macOS and Windows. */
  serif: string[]
  sans: string[]
  sample: string
  /** Limits for the line distance, as multiples of the size. The source's own distance is always allowed. */
  pitchEm: [least: number, most: number]
  /** The factor by which the line distance may grow when a translation is shorter than its source. */
  maxLeading: number
  /**
   * The factor by which its characters may be larger than the source's Latin letters, which fill less of their size.
   */
  maxScale: number
  hasItalics?: boolean
  /** Set when letters join or change their form, so that its glyphs don't stand for single characters. */
  isShaped?: boolean
}

const han = (region: string, sample: string, serif: string[], sans: string[]): Script => ({
  serif: [`Noto Serif CJK ${region}`, `Source Han Serif ${region}`, ...serif],
  sans: [`Noto Sans CJK ${region}`, `Source Han Sans ${region}`, ...sans],
  sample,
  pitchEm: [1.2, 1.75],
  maxLeading: 1.42,
  maxScale: 1.08,
})

const EUROPEAN: Script = {
  serif: ['Times New Roman', 'Liberation Serif', 'Noto Serif', 'DejaVu Serif'],
  sans: ['Arial', 'Liberation Sans', 'Liberation Sans Narrow', 'Arial Narrow', 'Noto Sans', 'DejaVu Sans'],
  sample: 'aжğệқ',
  pitchEm: [1.08, 1.35],
  maxLeading: 1.06,
  maxScale: 1,
  hasItalics: true,
}
const TRADITIONAL = han('TC', '圖書', ['Songti TC', 'PMingLiU'], ['PingFang TC', 'Microsoft JhengHei'])
const ARABIC: Script = {
  serif: ['Noto Naskh Arabic', 'Geeza Pro', 'Times New Roman'],
  sans: ['Noto Sans Arabic', 'Geeza Pro', 'Segoe UI', 'DejaVu Sans'],
  sample: 'مپ',
  isShaped: true,
  pitchEm: [1.3, 1.75],
  maxLeading: 1.24,
  maxScale: 1,
}

/** Scripts by language code. All other languages use `EUROPEAN`. */
const SCRIPTS: Record<string, Script> = {
  zh_cn: han(
    'SC',
    '图书',
    ['Songti SC', 'SimSun'],
    ['PingFang SC', 'Microsoft YaHei', 'WenQuanYi Micro Hei'],
  ),
  zh_tw: TRADITIONAL,
  yue: TRADITIONAL,
  ja: han('JP', 'あ図', ['Hiragino Mincho ProN', 'Yu Mincho'], ['Hiragino Sans', 'Yu Gothic', 'Meiryo']),
  ko: han('KR', '한', ['AppleMyungjo', 'Batang'], ['Apple SD Gothic Neo', 'Malgun Gothic']),
  ar: ARABIC,
  fa: ARABIC,
  ug: ARABIC,
  hi: {
    serif: ['Noto Serif Devanagari'],
    sans: ['Noto Sans Devanagari', 'Kohinoor Devanagari', 'Nirmala UI'],
    sample: 'क',
    isShaped: true,
    pitchEm: [1.3, 1.75],
    maxLeading: 1.24,
    maxScale: 1,
  },
  th: {
    serif: ['Noto Serif Thai'],
    sans: ['Noto Sans Thai', 'Thonburi', 'Leelawadee UI'],
    sample: 'ก',
    isShaped: true,
    pitchEm: [1.3, 1.75],
    maxLeading: 1.24,
    maxScale: 1,
  },
}
const MONO = ['Liberation Mono', 'Menlo', 'Consolas', 'Noto Sans Mono', 'DejaVu Sans Mono']
const SYMBOLS = [
  'Noto Sans Math',
  'Noto Sans Symbols',
  'Noto Sans Symbols2',
  'Segoe UI Symbol',
  'Apple Symbols',
]
/** No font has this character, so its picture is that of a missing one. */
const UNASSIGNED = '\u{10fffd}'

/** Throws when no font has the language's letters. Each list ends with fonts of other scripts, for foreign names. */
export function chooseFonts({ code, tag, direction }: TranslationLanguage): FontChoice {
  const script = SCRIPTS[code] ?? EUROPEAN
  const others = [EUROPEAN, ...Object.values(SCRIPTS)]
  const list = (first: 'serif' | 'sans', second: 'serif' | 'sans', lead: string[] = []) => {
    const own = [...script[first], ...EUROPEAN[first], ...script[second]]
    const names = new Set([
      ...lead,
      ...own,
      ...others.flatMap((one) => [...one[first], ...one[second]]),
      ...SYMBOLS,
    ])
    return installed([...names]).join(', ')
  }
  const [serif, sans, mono] = [list('serif', 'sans'), list('sans', 'serif'), list('sans', 'serif', MONO)]
  const missing = serif && pictureOf(UNASSIGNED, serif)
  if (!serif || [...script.sample].some((letter) => pictureOf(letter, serif) === missing)) {
    throw new EngineError(texts.noFont(tag))
  }
  const faces = {
    serif: script.hasItalics ? installed(script.serif) : [],
    sans: script.hasItalics ? installed(script.sans) : [],
  }
  return { serif, sans, mono, faces, script, direction }
}

const installed = (names: readonly string[]) =>
  names.filter((name) => GlobalFonts.has(name)).map((name) => `"${name}"`)

/** Returns a picture of the character. Two characters with the same picture share a glyph. */
export function pictureOf(character: string, families: string): string {
  const canvas = createCanvas(40, 40)
  const context = canvas.getContext('2d')
  context.font = `32px ${families}`
  context.fillText(character, 2, 32)
  return canvas.data().toString('latin1')
}
