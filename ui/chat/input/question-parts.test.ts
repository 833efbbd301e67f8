/*
 * Replays edits in a simulated text field and checks which origin each part of the text ends up
 * with. A row of the table holds a name, a chain of edits and the expected parts. Field keeps the
 * parts between edits and gives them to a single QuestionEditor, whose memory of earlier parts is
 * what undoing and dragging rely on.
 */
import { expect, test } from 'vitest'
import type { QuestionPart } from '../../../bridge/ai'
import { type FieldChange, QuestionEditor, questionText } from './question-parts'

/** A text field that reports its changes as the browser does. */
class Field {
  /**
   * Holds the very array that the editor returned last. The editor compares it by identity to
   * recognize successive deletions, so a copy would not do.
   */
  parts: readonly QuestionPart[] = []
  readonly #editor = new QuestionEditor()

  /**
   * Replaces the first occurrence of the old text, which must exist; an empty one appends at the
   * end.
   */
  replace(old: string, text: string, inputType: string, data: string | null = text) {
    const before = questionText(this.parts)
    const start = old ? before.indexOf(old) : before.length
    const after = before.slice(0, start) + text + before.slice(start + old.length)
    return this.change({ text: after, end: start + text.length, inputType, data })
  }

  type = (text: string) => this.replace('', text, 'insertText')
  paste = (text: string) => this.replace('', text, 'insertFromPaste')
  remove = (text: string) => this.replace(text, '', 'deleteContentBackward', null)
  /**
   * Reports only the whole resulting text, without data, so the editor has to look it up among the
   * earlier parts.
   */
  undo = (text: string) => this.change({ text, end: text.length, inputType: 'historyUndo', data: null })

  change(change: FieldChange) {
    this.parts = this.#editor.change(this.parts, change)
    // Holds after each edit: the parts joined together are exactly the text of the field.
    expect(questionText(this.parts)).toBe(change.text)
    return this
  }

  get shown() {
    return this.parts.map(({ text, origin }) => `${origin}: ${text}`)
  }
}

// Two rows differ only in how the range is found. Pasting "/a/c" over "/a/b" reports its data, so
// the range covers the whole path and all of it counts as pasted. Converting "In /a" to "In /b" is
// a composition, so the texts are compared: four characters are the same, only "b" is typed, and
// the rest of the paste becomes "other".
test.each<[string, (field: Field) => void, string[]]>([
  [
    'typed beside a paste',
    (field) => field.type('See ').paste('/a b').type(' now'),
    ['typed: See ', 'pasted: /a b', 'typed:  now'],
  ],
  ['a paste without its last letter', (field) => field.paste('In /a').remove('a'), ['other: In /']],
  ['a paste without the blank behind it', (field) => field.paste('/a ').remove(' '), ['pasted: /a']],
  [
    'a letter typed into a paste',
    (field) => field.paste('In /a').replace('I', 'i', 'insertText'),
    ['typed: i', 'other: n /a'],
  ],
  [
    'a paste in place of a similar path',
    (field) => field.type('See /a/b').replace('/a/b', '/a/c', 'insertFromPaste'),
    ['typed: See ', 'pasted: /a/c'],
  ],
  ['a dropped text', (field) => field.replace('', 'In /a', 'insertFromDrop'), ['other: In /a']],
  [
    'typed text that was dragged',
    (field) => field.type('/a so').remove('/a').replace('', '/a', 'insertFromDrop'),
    ['typed:  so/a'],
  ],
  [
    'typed text that Undo brings back',
    (field) => field.type('See /a').remove('a').remove('/').undo('See /a'),
    ['typed: See /a'],
  ],
  [
    'a paste that Undo brings back',
    (field) => field.type('x').paste('/a b').remove('b').undo('x/a b'),
    ['typed: x', 'pasted: /a b'],
  ],
  [
    'a paste out of which Undo takes a letter again',
    (field) =>
      field.paste('/a b').change({ text: '/ax b', end: 3, inputType: 'insertText', data: 'x' }).undo('/a b'),
    ['pasted: /a b'],
  ],
  ['a text that Undo brings back from nowhere', (field) => field.undo('In /a'), ['other: In /a']],
  [
    'a path that is typed in place of another text',
    (field) => field.paste('/a so').replace('/a so', '/', 'insertText').type('b'),
    ['typed: /b'],
  ],
  [
    'a pasted text that an input method converts again',
    (field) => field.paste('In /a').replace('In /a', 'In /b', 'insertCompositionText'),
    ['other: In /', 'typed: b'],
  ],
])('%s', (_, change, parts) => {
  const field = new Field()
  change(field)
  expect(field.shown).toEqual(parts)
})
