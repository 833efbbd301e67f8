// @vitest-environment jsdom
import '../../../dev/test-dom'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { KitProvider } from '../../../kit'
import { session } from '../../../library'
import { annotation } from '../../core/testing'
import { CommentThread } from './comment-thread'
import { saveDrafts } from './use-save-on-close'

afterEach(cleanup)

/** Returns a function that returns the texts of the thread after each change. */
function show() {
  const onUpdate = vi.fn()
  render(
    <KitProvider env="test">
      <CommentThread
        annotation={{ ...annotation('mark'), comments: [{ id: 'first', text: 'old' }] }}
        isSelected
        readOnly={false}
        authorName=""
        onUpdate={onUpdate}
      />
    </KitProvider>,
  )
  // Read only when called, so it includes saves made while unmounting. Each call of `onUpdate`
  // gives one inner list: `[['old', 'draft']]` is a single save with two comments.
  return () =>
    onUpdate.mock.calls.map(([[change]]) => change.comments.map(({ text }: { text: string }) => text))
}

const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } })
const press = (role: string, name: string) => fireEvent.click(screen.getByRole(role, { name }))

// Each row ends the typing in a different way, and all of them must reach the same save.
test.each([
  ['its list', async () => cleanup()],
  ['the window', async () => void window.dispatchEvent(new Event('beforeunload'))],
  ['the workspace', () => session.leave()],
  ['an export', async () => saveDrafts('doc')],
])('what was typed is saved once before %s closes or begins', async (_, close) => {
  const saved = show()
  type('draft')
  // `act` also applies the emptied draft, so the unmount that follows finds nothing left to save.
  // Without that, the draft would be saved twice.
  await act(close)
  cleanup()
  expect(saved()).toEqual([['old', 'draft']])
})

test('an edit is saved together with a draft', () => {
  const saved = show()
  type('draft')
  press('button', 'More')
  // Editing hides the field of the draft, so the single textbox found next belongs to the edited
  // comment.
  press('menuitem', 'Edit')
  type('edited')
  cleanup()
  // One inner list, because both texts must arrive in the same change.
  expect(saved()).toEqual([['edited', 'draft']])
})

test('what was cancelled is not saved', () => {
  const saved = show()
  type('draft')
  press('button', 'Cancel Comment')
  cleanup()
  expect(saved()).toEqual([])
})
