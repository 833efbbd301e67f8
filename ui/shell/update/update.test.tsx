// @vitest-environment jsdom
import '../../dev/test-dom'
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { KitProvider } from '../../kit'
import { validate } from './email'
import { ReleaseNotes } from './release-notes'

afterEach(cleanup)

test('release notes keep their text and form, and nothing that runs or loads', () => {
  const html = `<h2 onclick="run()" style="background: url(//spy)">New</h2><script>run()</script>
    <p><img src="//spy/a.png" alt="A chart" onerror="run()"><iframe src="//spy"></iframe><svg><a>x</a></svg>
    <a href="javascript:run()">bad</a><a href="https://example.org/">good</a></p>`.replace(/\n */g, '')
  const { container } = render(<ReleaseNotes html={html} />, {
    wrapper: ({ children }) => <KitProvider env="test">{children}</KitProvider>,
  })
  expect(container.querySelector('.mantine-Typography-root')?.innerHTML).toBe(
    '<h2>New</h2><p>A chartbad<a href="https://example.org/">good</a></p>',
  )
})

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
