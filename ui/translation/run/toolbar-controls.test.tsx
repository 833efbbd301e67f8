// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { Languages } from 'lucide-react'
import { useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import '../../dev/test-dom'
import { confirm, KitProvider } from '../../kit'
import { PanelButton } from './toolbar-controls'

afterEach(cleanup)

/**
 * A press replaces the only button with a paragraph that cannot take the focus.
 */
function Panel() {
  const [isTranslated, setTranslated] = useState(true)
  return isTranslated ? (
    <button type="button" onClick={() => setTranslated(false)}>
      Original
    </button>
  ) : (
    <p>Untranslated</p>
  )
}

test('Escape closes the panel also after a button in it has gone with its press', async () => {
  render(
    <KitProvider env="test">
      <PanelButton label="Translate" icon={Languages}>
        {() => <Panel />}
      </PanelButton>
    </KitProvider>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Translate' }))
  const original = await screen.findByRole('button', { name: 'Original' })
  // `fireEvent.click` does not move the focus as a real press does, so it is set by hand.
  original.focus()
  fireEvent.click(original)
  await screen.findByText('Untranslated')
  // With its button gone, the focus is on the body, so the key event does not pass through the
  // dropdown. Only the window listener of `PanelButton` can catch it.
  fireEvent.keyDown(document.activeElement ?? document, { key: 'Escape' })
  await waitFor(() => expect(screen.queryByText('Untranslated')).toBeNull())
})

test('the panel stays open while the user answers its question', async () => {
  const ask = () => confirm({ title: 'Translate again?', text: '', action: 'Yes' })
  render(
    <KitProvider env="test">
      <PanelButton label="Translate" icon={Languages}>
        {() => (
          <button type="button" onClick={ask}>
            Start
          </button>
        )}
      </PanelButton>
    </KitProvider>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Translate' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Start' }))
  // The popover takes a press outside it as a reason to close. `PanelButton` ignores that while an
  // element with `aria-modal="true"` is in the document.
  fireEvent.mouseDown(await screen.findByRole('button', { name: 'Yes' }))
  expect(screen.queryByText('Start')).not.toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'Yes' }))
  // The question must be gone first, or the next press would be ignored as well.
  await waitFor(() => expect(screen.queryByText('Translate again?')).toBeNull())
  // Shows that a press outside closes the panel again once nothing is asked.
  fireEvent.mouseDown(document.body)
  await waitFor(() => expect(screen.queryByText('Start')).toBeNull())
})
