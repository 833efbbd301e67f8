// Chooses a font of this computer for each font of the source.
import { minBy } from 'es-toolkit'
import type { Look } from '../model'
import type { FontChoice } from './fonts'

/** The widths of a fitting face, as shares of the source's width. The first face of the list that fits is taken. */
const FITTING_WIDTHS = [0.7, 1.06] as const
const MIN_SAMPLE_LETTERS = 12

export class FaceChooser {
  readonly #chosen = new Map<string, string>()

  /** `measure` returns the width of a text in em. */
  constructor(
    private readonly fonts: FontChoice,
    private readonly measure: (text: string, families: string) => number,
  ) {}

  /** Returns a list of families. The first is about as wide as the source, since wider text may not fit its page. */
  familiesFor({ isSans, fontName, sample }: Look): string {
    const kind = isSans ? 'sans' : 'serif'
    const families = this.fonts[kind]
    const key = `${kind} ${fontName}`
    const known = this.#chosen.get(key)
    if (known) return known
    const faces = this.fonts.faces[kind]
    if (sample.letters.length < MIN_SAMPLE_LETTERS || !faces.length) return families
    const ratioOf = (name: string) => this.measure(sample.letters, name) / sample.widthEm
    const [least, most] = FITTING_WIDTHS
    const fitting = faces.find((name) => ratioOf(name) > least && ratioOf(name) < most)
    const chosen = fitting ?? minBy(faces, (name) => Math.abs(Math.log(ratioOf(name))))
    this.#chosen.set(key, `${chosen}, ${families}`)
    return `${chosen}, ${families}`
  }
}
