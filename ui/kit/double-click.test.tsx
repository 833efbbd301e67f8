// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import '../dev/test-dom'
import { ActionMenu, Dialog, ignoreStrayDoubleClicks, KitProvider } from '.'

afterEach(cleanup)

/** Presses and releases the button at that place as a browser reports it. Returns false if the click was dropped. */
function click(element: Element, detail: number) {
  // `detail` is the click count. The press has to carry it too, since the guard decides on
  // mousedown whether the click that follows is stray.
  fireEvent.mouseDown(element, { detail })
  fireEvent.mouseUp(element, { detail })
  // `fireEvent` returns false once a listener has called `preventDefault`, which the guard does to
  // a click it drops.
  return fireEvent.click(element, { detail })
}

/**
 * Both pages share one `main` element, so only the value of `data-view` tells the guard that the
 * view has changed.
 */
function Screen({ summarize }: { summarize(): void }) {
  const [page, setPage] = useState('home')
  const [isOpen, setOpen] = useState(false)
  return (
    <KitProvider env="test">
      <button type="button" onDoubleClick={summarize}>
        Sidebar
      </button>
      <main data-view={page}>
        {page === 'home' ? (
          <button type="button" onClick={() => setPage('document')}>
            Document
          </button>
        ) : (
          <button type="button" onClick={summarize}>
            Summary
          </button>
        )}
        <button type="button" onClick={() => setOpen(true)}>
          Settings
        </button>
      </main>
      <Dialog title="Settings" opened={isOpen} onClose={() => setOpen(false)}>
        <button type="button" onClick={summarize}>
          Inside
        </button>
      </Dialog>
    </KitProvider>
  )
}

test('the second half of a double click does nothing to a page or dialog that the first has brought up', async () => {
  const summarize = vi.fn()
  render(<Screen summarize={summarize} />)
  const button = (name: string) => screen.getByRole('button', { name })
  click(button('Document'), 1)
  // The series began in view "home" and this press lands in "document", so it is dropped. A count
  // of 2 does not move the remembered view; the single click below does, after which both clicks
  // of that pair count.
  click(button('Summary'), 2)
  expect(summarize).not.toHaveBeenCalled()
  click(button('Summary'), 1)
  click(button('Summary'), 2)
  expect(summarize).toHaveBeenCalledTimes(2)

  click(button('Settings'), 1)
  const inside = await screen.findByRole('button', { name: 'Inside' })
  const veil = document.querySelector('.mantine-Modal-overlay') as Element
  click(veil, 2)
  // The series began on the page, so a third click is still stray inside the dialog, and the calls
  // stay at 2.
  click(inside, 3)
  expect(screen.getByRole('dialog').getAttribute('data-state')).toBe('open')
  expect(summarize).toHaveBeenCalledTimes(2)
  click(inside, 1)
  expect(summarize).toHaveBeenCalledTimes(3)
})

test('a double click opens a menu, and another click closes it', async () => {
  const actions = [{ icon: () => null, text: 'Rename' }] as never
  render(
    <KitProvider env="test">
      <ActionMenu actions={actions} />
    </KitProvider>,
  )
  const button = screen.getByRole('button', { name: 'More' })
  click(button, 1)
  // Here the view is the same for both clicks. The second is dropped because the button opens a
  // popup, and would otherwise close the menu again.
  click(button, 2)
  expect(button.getAttribute('aria-expanded')).toBe('true')
  click(button, 1)
  expect(button.getAttribute('aria-expanded')).toBe('false')
})

test('a frame drops the second half of a double click on what has covered it, not that of its own', () => {
  // No `KitProvider` is rendered here, so the test installs the guard itself, once for each
  // window.
  onTestFinished(ignoreStrayDoubleClicks(window))
  const popup = document.body.appendChild(document.createElement('button'))
  const frame = document.body.appendChild(document.createElement('iframe'))
  onTestFinished(() => document.body.replaceChildren())
  ignoreStrayDoubleClicks(frame.contentWindow as Window)
  const { body } = frame.contentDocument as Document
  click(popup, 1)
  // The remembered view is shared by both windows: the press on `popup` stored the outer document,
  // and the frame's own document differs from it.
  expect(click(body, 2)).toBe(false)
  click(body, 1)
  expect(click(body, 2)).toBe(true)
})
