/*
 * Checks that opening and activating outline entries gives the right visible rows and leaves
 * untouched entries the same objects.
 */
import { expect, test } from 'vitest'
import { activateEntry, type OutlineEntry, toggleEntry, visibleRows } from './outline-tree'

const entry = (title: string, ...items: OutlineEntry[]): OutlineEntry => ({ title, items })

test('entries open, one is active, and nothing else changes', () => {
  const inner = entry('1.1')
  const outline = [entry('1', inner), entry('2', entry('2.1'))]
  const titles = (entries: OutlineEntry[]) =>
    visibleRows(entries).map(({ entry, level }) => [entry.title, level])
  expect(titles(outline)).toEqual([
    ['1', 0],
    ['2', 0],
  ])

  const opened = toggleEntry(outline, outline[0] as OutlineEntry)
  expect(titles(opened)).toEqual([
    ['1', 0],
    ['1.1', 1],
    ['2', 0],
  ])
  expect(opened[1]).toBe(outline[1])

  // `inner` can still be found in `opened`, since opening its parent copied only the parent.
  // Activating `2` afterwards has to clear `1.1`, which leaves one active row.
  const followed = activateEntry(opened, inner)
  const moved = activateEntry(followed, followed[1] as OutlineEntry)
  expect(
    visibleRows(moved)
      .filter(({ entry }) => entry.active)
      .map(({ entry }) => entry.title),
  ).toEqual(['2'])
})
