// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { Languages } from 'lucide-react'
import { useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import '../../dev/test-dom'
import { KitProvider } from '../../kit'
import { PanelButton } from './toolbar-controls'

afterEach(cleanup)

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
  original.focus()
  fireEvent.click(original)
  await screen.findByText('Untranslated')
  fireEvent.keyDown(document.activeElement ?? document, { key: 'Escape' })
  await waitFor(() => expect(screen.queryByText('Untranslated')).toBeNull())
})
