/*
 * Checks when translateDocParagraphs stores its results, under fake timers, so that the delay
 * before a write passes only when a test moves the clock. A run gets a translate function whose
 * promises stay open and a store that records the ids of each write. The tests then answer
 * requests one by one, advance the time, abort or reject, and compare the writes with the outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TranslationJob } from '../../translation'
import { translateDocParagraphs } from './translate-paragraphs'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Starts a run over the paragraphs a to d, of which a is stored. The test decides when each request ends. */
function startRun({ forceRetranslate = false, save = async () => {} } = {}) {
  const requests: { text: string | undefined; resolve(texts: string[]): void; reject(error: Error): void }[] =
    []
  const writes: string[] = []
  const controller = new AbortController()
  const job: TranslationJob = {
    signal: controller.signal,
    setProgress() {},
    translate: ([text]) => new Promise((resolve, reject) => requests.push({ text, resolve, reject })),
  }
  const outcome = translateDocParagraphs(
    job,
    { translateId: 't', forceRetranslate },
    {
      paragraphs: [...'abcd'].map((id) => ({ id, text: id })),
      onTranslated() {},
      store: {
        load: async () => {},
        textsOf: (_, id) => (id === 'a' ? ['old'] : undefined),
        save(_, units) {
          writes.push([...units].map(([id]) => id).join(''))
          return save()
        },
      },
    },
  ).then(
    () => 'done',
    (error: Error) => error.message,
  )
  // Advancing by 0 ms runs the waiting promise callbacks without using up the delay, so each turn
  // finds the request that followed the last answer.
  const answer = async (count: number) => {
    for (let index = 0; index < count; index++) {
      await vi.advanceTimersByTimeAsync(0)
      requests.at(-1)?.resolve(['new'])
    }
    await vi.advanceTimersByTimeAsync(0)
  }
  return { requests, writes, controller, outcome, answer }
}

test.each([
  [false, 'bcd'],
  [true, 'abcd'],
])('with forceRetranslate %s, fast replies for %s are stored in one write', async (forceRetranslate, ids) => {
  const { answer, outcome, writes } = startRun({ forceRetranslate })
  await answer(ids.length)
  expect([await outcome, writes]).toEqual(['done', [ids]])
})

test('finished paragraphs are stored within a second, at a stop and at a failure', async () => {
  const { answer, controller, outcome, requests, writes } = startRun({ forceRetranslate: true })
  await answer(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect(writes).toEqual(['a'])
  await answer(1)
  // The abort listener flushes synchronously, so the write of b is visible without an await.
  controller.abort()
  expect(writes).toEqual(['a', 'b'])
  await answer(1)
  // The run goes on after the abort because this translate ignores the signal. Here d fails, and
  // closing the writer still stores c.
  requests.at(-1)?.reject(new Error('refused'))
  expect([await outcome, writes]).toEqual(['refused', ['a', 'b', 'c']])
})

test('a failed write ends the run, so that nothing more is paid for', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { answer, outcome, requests } = startRun({ save: () => Promise.reject(new Error('disk full')) })
  await answer(1)
  await vi.advanceTimersByTimeAsync(1000)
  // The write of b has failed while c was already requested. Its answer leads to the check before
  // d, which is therefore never sent.
  await answer(1)
  expect([await outcome, requests.map(({ text }) => text)]).toEqual(['disk full', ['b', 'c']])
})
