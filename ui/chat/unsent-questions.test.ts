// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { keepDraft, readDraft } from '../library'
import type { ChatContext } from './types'
import { parseUnsentQuestions, stringifyUnsentQuestions } from './unsent-questions'

test('the latest questions are stored when there is no room for all', () => {
  // Each question takes slightly over 100,000 characters as JSON, so seven stay below the limit of
  // 800,000 and the eighth exceeds it.
  const contexts = [{ id: 'page', text: 'x'.repeat(100_000) } as ChatContext]
  const names = Array.from({ length: 30 }, (_, index) => `library/${index}`)
  const questions = Object.fromEntries(names.map((name) => [name, { parts: [], contexts }]))
  // In the hook this returned function is the effect's cleanup; here it is called at once.
  keepDraft('questions', () => stringifyUnsentQuestions(questions))()
  const stored = Object.keys(parseUnsentQuestions(readDraft('questions')))
  expect(stored.length).toBeGreaterThan(3)
  expect(stored).toEqual(names.slice(-stored.length))
})
