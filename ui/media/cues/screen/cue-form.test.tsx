// @vitest-environment jsdom
import '../../../dev/test-dom'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { KitProvider } from '../../../kit'
import { cue, openRecording } from '../../testing/open-recording'
import { CueEditor } from '../editor/cue-editor'
import { CueForm } from './cue-form'

// A form left mounted would make the label queries of the next test find several fields and throw.
afterEach(cleanup)

/**
 * The form is opened before rendering, since `getByLabelText` doesn't wait for a field to appear.
 * Caret 3 lies right after "one".
 */
async function openForm() {
  const { session, store } = await openRecording({ transcriptInfo: [cue(1, 'one two')] })
  const editor = new CueEditor(session, store)
  editor.openForm(0, 3)
  render(
    <KitProvider env="test">
      <CueForm editor={editor} number={1} isLocked={false} />
    </KitProvider>,
  )
  return { editor, session, text: screen.getByLabelText<HTMLTextAreaElement>('Subtitle Text') }
}

test.each<[string, KeyboardEventInit, string[]]>([
  ['Enter splits at the caret', {}, ['one', 'two']],
  ['Enter that confirms Chinese input does not', { isComposing: true }, ['one two']],
  ['Shift and Enter begin a line', { shiftKey: true }, ['one two']],
])('%s', async (_, keys, texts) => {
  const { session, text } = await openForm()
  expect([document.activeElement, text.selectionStart]).toEqual([text, 3])
  // `fireEvent` returns false once a handler has called `preventDefault`, so true means that Enter
  // is left to the text field. That is expected wherever the cue stays whole, with one text.
  const isLeftToField = fireEvent.keyDown(text, { key: 'Enter', ...keys })
  expect(isLeftToField).toBe(texts.length === 1)
  expect(session.transcript.map((item) => item.text)).toEqual(texts)
})

test('Escape closes the form, also from a time field, and Enter there saves', async () => {
  const { editor, session } = await openForm()
  const start = screen.getByLabelText('Start Time')
  fireEvent.change(start, { target: { value: '00:00:00.5' } })
  fireEvent.keyDown(start, { key: 'Enter' })
  // The save is visible in the session without waiting, and the typed ".5" has become ",500".
  expect(session.transcript[0]?.timestamps.from).toBe('00:00:00,500')
  // Opened again, so that the missing form below is due to Escape and not to the save.
  editor.openForm(0)
  fireEvent.keyDown(start, { key: 'Escape' })
  expect(editor.form).toBeUndefined()
})
