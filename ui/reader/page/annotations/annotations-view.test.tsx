// @vitest-environment jsdom
import '../../../dev/test-dom'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { customEvents, eventBus } from '../../../common/events'
import { KitProvider } from '../../../kit'
import { annotation } from '../../core/testing'
import { AnnotationMenu } from './annotation-menu'
import { AnnotationsView } from './annotations-view'

/**
 * Stands in for layout: the first test reports it as the size of each element, since a list of
 * height 0 would leave the virtualizer no visible range.
 */
const HEIGHT = 600
const doNothing = () => {}

afterEach(cleanup)

test('of thousands only the cards near the screen are in the page, and one in which somebody writes', () => {
  // The page has no layout here.
  for (const size of ['offsetWidth', 'offsetHeight', 'clientHeight'])
    Object.defineProperty(HTMLElement.prototype, size, { configurable: true, get: () => HEIGHT })
  // Far more than fit on a screen, so the limit of 30 below fails as soon as virtualization stops
  // working.
  const annotations = Array.from({ length: 5000 }, (_, index) => annotation(`mark ${index}`))
  const show = (selectedIDs: string[]) => (
    <KitProvider env="test">
      <AnnotationsView
        annotations={annotations}
        selectedIDs={selectedIDs}
        readOnly={false}
        authorName=""
        curFile={{} as never}
        filter={{ query: '', colors: [], tags: [], authors: [] }}
        onSelectAnnotations={doNothing}
        onUpdateAnnotations={doNothing}
        onDelete={doNothing}
        onChangeFilter={doNothing}
      />
    </KitProvider>
  )
  // A selected card shows its comment field even without a draft, so selecting one card yields
  // exactly one field to find.
  const { rerender } = render(show(['mark 1']))
  const cards = () => screen.getAllByRole('option').map((card) => card.dataset.sidebarAnnotationId)
  expect(cards().length).toBeLessThan(30)

  const field = screen.getByRole('textbox', { name: 'Enter comment' })
  // The focus, not the change of the text, is what makes the list remember the card.
  act(() => field.focus())
  fireEvent.change(field, { target: { value: 'half a thought' } })
  // Dropping the selection removes the other reason for keeping the card, so only the remembered
  // focus can hold it after the scroll.
  rerender(show([]))
  const list = screen.getByRole('listbox')
  list.scrollTop = 2000 * HEIGHT
  fireEvent.scroll(list)
  expect(cards()).toContain('mark 1')
  // Its neighbour was never focused, so its absence proves that the list really scrolled away.
  expect(cards()).not.toContain('mark 2')
  expect(field).toHaveProperty('value', 'half a thought')
})

test('who has no name yet is led to where it can be entered', async () => {
  const openSettings = vi.fn()
  const stopListening = eventBus.on(customEvents.showSetting, openSettings)
  const mark = annotation('mark')
  render(
    <KitProvider env="test">
      <AnnotationMenu
        menu={{ id: mark.id, x: 0, y: 0 }}
        annotation={mark}
        authorName=""
        curFile={{} as never}
        onUpdate={doNothing}
        onDelete={doNothing}
        onComment={doNothing}
        onClose={doNothing}
      />
    </KitProvider>,
  )
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Add author' }))
  // Stops before the assertion, so that a failure there leaves no listener on the shared bus.
  stopListening()
  expect(openSettings).toHaveBeenCalledWith({ tab: 'common' })
})
