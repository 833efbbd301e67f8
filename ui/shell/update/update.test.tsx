// @vitest-environment jsdom
import '../../dev/test-dom'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { PropsWithChildren } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { eventBus } from '../../common/events'
import { KitProvider } from '../../kit'
import { validate } from './email'
import { ReleaseNotes } from './release-notes'
import { ReportBug } from './report-bug'

/**
 * `vi.mock` is moved above the imports, so its factory can run before an ordinary constant has a
 * value. `vi.hoisted` moves the mock function up with it, and the tests can still check the same
 * function.
 */
const reportBug = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('../../common/host', () => ({ host: { app: { reportBug } } }))

afterEach(cleanup)

const wrapper = ({ children }: PropsWithChildren) => <KitProvider env="test">{children}</KitProvider>

// Attributes for handlers and styles go, and `script`, `iframe` and `svg` vanish with their
// content. The image leaves its alternative text, and the `javascript:` link only its word "bad".
test('release notes keep their text and form, and nothing that runs or loads', () => {
  // The `replace` removes the line breaks and indentation, as the result is compared character by
  // character.
  const html = `<h2 onclick="run()" style="background: url(//spy)">New</h2><script>run()</script>
    <p><img src="//spy/a.png" alt="A chart" onerror="run()"><iframe src="//spy"></iframe><svg><a>x</a></svg>
    <a href="javascript:run()">bad</a><a href="https://example.org/">good</a></p>`.replace(/\n */g, '')
  const { container } = render(<ReleaseNotes html={html} />, { wrapper })
  expect(container.querySelector('.mantine-Typography-root')?.innerHTML).toBe(
    '<h2>New</h2><p>A chartbad<a href="https://example.org/">good</a></p>',
  )
})

test('a report needs an address and a description, and the form is empty after it', () => {
  render(<ReportBug />, { wrapper })
  const open = () => act(() => eventBus.emit('show:report:bug', { show: true }))
  const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name })
  const send = () => fireEvent.click(screen.getByRole('button', { name: 'Continue' }))
  open()
  fireEvent.change(field('Email'), { target: { value: 'a@example.de' } })
  // The description is still empty here, so this click must not reach the host. The count of
  // exactly one call below proves it.
  send()
  fireEvent.change(field('Description'), { target: { value: 'It rains' } })
  send()
  expect(reportBug).toHaveBeenCalledExactlyOnceWith({
    email: 'a@example.de',
    type: 'Bug',
    description: 'It rains',
  })
  fireEvent.click(screen.getByRole('button', { name: 'Confirm' }))
  expect(screen.queryByRole('dialog')).toBeNull()
  open()
  expect([field('Email').value, field('Description').value]).toEqual(['', ''])
})

// The repeated letters go one past the limits: 65 where 64 may stand before the @, and 64 where a
// domain label may have 63.
test.each([
  ['a.b+c@mail--x.example.de', true],
  ['', false],
  ['a.example.de', false],
  ['a@b@example.de', false],
  [`${'a'.repeat(65)}@example.de`, false],
  [`a@${'b'.repeat(64)}.de`, false],
  ['a@example.d', false],
  ['a@example', false],
  ['a.@example.de', false],
  ['ä@example.de', false],
])('%j is an e-mail address: %s', (text, isAddress) => expect(validate(text)).toBe(isAddress))
