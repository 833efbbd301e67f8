// Highlights the matches of the search in the text.
import { StateEffect, StateField } from '@codemirror/state'
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view'

/**
 * Offsets into the document, with `to` exclusive. Matches must be sorted by `from` and not be
 * empty, or CodeMirror throws when the decorations are built.
 */
export interface TextMatch {
  from: number
  to: number
}

const marked = Decoration.mark({ class: 'speech-match' })
const markedCurrent = Decoration.mark({ class: 'speech-match speech-match-current' })

const setMarks = StateEffect.define<DecorationSet>()

export const showMarks = (matches: readonly TextMatch[], current: number) =>
  setMarks.of(
    Decoration.set(
      matches.map(({ from, to }, index) => (index === current ? markedCurrent : marked).range(from, to)),
    ),
  )

export const matchMarks = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(marks, { changes, effects }) {
    const shown = effects.find((effect) => effect.is(setMarks))
    // A new set already fits the changed text and replaces the old one whole. Otherwise the marks
    // shift with the edit: three letters typed before a match move it by three.
    return shown ? shown.value : marks.map(changes)
  },
  provide: (field) => EditorView.decorations.from(field),
})
