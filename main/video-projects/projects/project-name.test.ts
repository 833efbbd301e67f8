/*
 * Compares the names without their time, which differs on every run, and checks apart from that
 * whether names made in quick succession differ.
 */
import { expect, test } from 'vitest'
import { knowledgeProjectName, websiteProjectName } from './project-name'

const withoutTime = (name: string) => name.replace(/-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z$/, '')

test.each([
  [websiteProjectName('HTTPS://www.Some-Site.example.org/path'), 'some-site-example-org'],
  [websiteProjectName('no address'), 'website'],
  [knowledgeProjectName('../../Why, 为什么 かな?'), 'why-为什么'],
  [knowledgeProjectName('?!', 'knowledge-brief'), 'knowledge-brief'],
  [knowledgeProjectName('树'.repeat(50)), '树'.repeat(42)],
])('%s is named after %s', (name, words) => {
  expect(withoutTime(name)).toBe(words)
})

test('projects of one millisecond have names of their own', () => {
  // The loop takes far less than 20 milliseconds, so the clock alone would give the same time
  // repeatedly.
  const names = Array.from({ length: 20 }, () => knowledgeProjectName('Why?'))
  expect(new Set(names).size).toBe(20)
})
