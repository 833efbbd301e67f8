/*
 * Checks that pictures are released only when a third hidden document exceeds the limit, starting
 * with the one hidden longest.
 */
import { expect, test, vi } from 'vitest'
import { forgetPages, hidePages, showPages } from './kept-pictures'

test('the two documents left last keep their pictures, closed ones not counted', () => {
  const createPages = () => ({ setHidden: vi.fn(), releasePictures: vi.fn() })
  vi.useFakeTimers()
  const [a, b, c, d] = [createPages(), createPages(), createPages(), createPages()]
  for (const document of [a, b]) hidePages(document)
  showPages(a)
  hidePages(a)
  forgetPages(b)
  hidePages(c)
  vi.runAllTimers()
  for (const { releasePictures } of [a, b, c]) expect(releasePictures).not.toHaveBeenCalled()
  // The list now holds a, c and d, because b was forgotten. Only a is over the limit.
  hidePages(d)
  vi.runAllTimers()
  expect(a.releasePictures).toHaveBeenCalledOnce()
  expect(c.releasePictures).not.toHaveBeenCalled()
  expect(d.setHidden).toHaveBeenLastCalledWith(true)
})
