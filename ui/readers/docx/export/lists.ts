// Word has no lists, only paragraphs with a numbering and a level. These classes turn them into nested HTML lists.
import { type DocStructure, type NumberingLevel, numberingClass } from '../render-docx'

export interface ListItem {
  numbering: NumberingLevel
  number: number
  /** Such as "2.1", always in Arabic numerals. */
  label: string
}

const LIST_STYLES = new Map([
  ['lowerLetter', 'lower-alpha'],
  ['upperLetter', 'upper-alpha'],
  ['lowerRoman', 'lower-roman'],
  ['upperRoman', 'upper-roman'],
])

/**
 * Counts the items through the whole document, because a list can continue after other paragraphs and on the next page.
 */
export class ListNumbers {
  /** The last number of each level, by the numbering's id. */
  readonly #counters = new Map<string, number[]>()

  constructor(private readonly numberings: DocStructure['numberings']) {}

  /** Returns undefined for a level without a label, for example that of an item's second paragraph. */
  next(numbering: NumberingLevel): ListItem | undefined {
    const { id, level, start, levelText = '', bullet } = numbering
    if (!bullet && !levelText.trim()) return undefined
    const counters = (this.#counters.get(id) ?? []).slice(0, level + 1)
    const number = (counters[level] ?? start - 1) + 1
    counters[level] = number
    this.#counters.set(id, counters)
    const numberOf = (level: number) =>
      counters[level] ?? this.numberings.get(numberingClass(id, level))?.start ?? 1
    const label = levelText.replace(/%(\d)/g, (_, digit) => String(numberOf(Number(digit) - 1)))
    return { numbering, number, label }
  }
}

/** The lists that are open within one container. Each method returns the tags to write. */
export class ListNesting {
  readonly #open: NumberingLevel[] = []

  openItem({ numbering, number }: ListItem): string {
    const tags = this.#closeWhile((open) => open !== numbering && open.level >= numbering.level)
    if (this.#open.at(-1) === numbering) return `${tags}</li><li>`
    this.#open.push(numbering)
    if (isBulleted(numbering)) return `${tags}<ul><li>`
    const listStyle = LIST_STYLES.get(numbering.format ?? '') ?? 'decimal'
    return `${tags}<ol start="${number}" style="list-style-type:${listStyle}"><li>`
  }

  closeAll(): string {
    return this.#closeWhile(() => true)
  }

  #closeWhile(isOver: (open: NumberingLevel) => boolean): string {
    let tags = ''
    for (let open = this.#open.at(-1); open && isOver(open); open = this.#open.at(-1)) {
      tags += isBulleted(open) ? '</li></ul>' : '</li></ol>'
      this.#open.pop()
    }
    return tags
  }
}

const isBulleted = ({ format, bullet }: NumberingLevel) => format === 'bullet' || Boolean(bullet)
