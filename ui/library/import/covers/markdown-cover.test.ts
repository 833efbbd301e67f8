/*
 * Checks that the excerpt for a cover keeps the link definitions it uses from beyond its cut,
 * whatever their letter case.
 */
import { expect, test } from 'vitest'
import { firstPageOf } from './markdown-cover'

test('the page of a cover has the addresses of its links, which stand at the end of the file', () => {
  const long = 'word '.repeat(2000)
  const page = firstPageOf(
    `# [Name][Site]\n\n${long}\n\n[site]: https://a.example\n[other]: https://b.example\n`,
  )
  expect(page).toMatch(/^\[site\]: https:\/\/a\.example\n\n# \[Name\]\[Site\]/)
})
