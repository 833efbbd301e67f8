// @vitest-environment jsdom
import { observable } from 'mobx'
import { expect, onTestFinished, test, vi } from 'vitest'
import { keepDraft, readDraft } from './drafts'
import { session } from './session'

test('a full storage keeps nothing else from being saved, and closing the window asks', async () => {
  const text = observable.box('The whale sings')
  // `keepDraft` registers with the same `session` that is flushed below, and the function it
  // returns ends this after the test.
  onTestFinished(keepDraft('draft', () => text.get()))
  const flush = vi.fn()
  // Registered after the draft, so it shows that the failed storing does not stop the flush.
  onTestFinished(session.register({ flush }))
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('The quota has been exceeded', 'QuotaExceededError')
  })
  // Stores at once, without waiting for the delay of 300 ms.
  await session.flush()
  expect(flush).toHaveBeenCalled()
  expect(session.isInDanger).toBe(true)

  setItem.mockRestore()
  // The text has not changed, so it is the flush that tries again and ends the danger.
  await session.flush()
  expect([session.isInDanger, readDraft('draft')]).toEqual([false, 'The whale sings'])
})
