// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import '../../dev/test-dom'
import { KitProvider } from '../../kit'
import type { ChatTaskStep } from '../types'
import { TaskProgressPanel } from './task-progress-panel'

/**
 * Ids follow the position, so a step keeps its id when the panel is rendered again with other
 * states. "Step" and "step" differ to prove that displayName is shown.
 */
const panelOf = (...states: ChatTaskStep['status'][]) => (
  <KitProvider env="test">
    <TaskProgressPanel
      steps={states.map((status, index) => ({
        id: `${index}`,
        name: `step ${index}`,
        displayName: `Step ${index}`,
        status,
      }))}
    />
  </KitProvider>
)

test('the folded panel names the current step, and stays folded for the next answer', () => {
  const { rerender } = render(panelOf())
  expect(screen.queryByRole('region')).toBeNull()

  rerender(panelOf('completed', 'running', 'pending'))
  expect(screen.getAllByRole('listitem')).toHaveLength(3)
  fireEvent.click(screen.getByRole('button', { name: 'Collapse Task Panel' }))
  // Searches again on each call, because the region disappears while there are no steps.
  const shownText = () => screen.getByRole('region', { name: 'Task Progress' }).textContent
  expect(shownText()).toBe('Task ProgressStep 1In ProgressCompleted 1/3')

  // Without steps the panel renders nothing but stays mounted, which is why it remembers that it
  // was folded.
  rerender(panelOf())
  rerender(panelOf('completed', 'pending', 'pending'))
  expect(shownText()).toBe('Task ProgressStep 2PendingCompleted 1/3')
})

// The first row has three different states, and the error wins although it is neither first nor
// last.
test.each<[string, ChatTaskStep['status'][]]>([
  ['Failed', ['running', 'error', 'completed']],
  ['In Progress', ['pending', 'running']],
  ['Pending', ['completed', 'pending']],
  ['Completed', ['completed', 'completed']],
])('the state of all steps together is %s', (shownText, states) => {
  render(panelOf(...states))
  // Reads only the header, since the rows of the open list contain state labels too.
  const [header] = screen.getByRole('region').children
  expect(header?.textContent).toMatch(new RegExp(`^Task Progress${shownText}`))
})
