// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { alignContentsEntries } from './contents-entries'

/**
 * The text of the tab is one space, so a title that still has an earlier tab reads "1 Aim".
 */
const TAB = '<span class="docx-tab-stop"> </span>'

// The colon case is an entry only because of its link. Without one, "Aim: 9" would count as a line
// of a form and stay as it is.
test.each([
  ['in one run, as LibreOffice writes it', `<a href="#1"><span>Aim${TAB}9</span></a>`],
  ['in three runs', `<span>Aim</span><span>${TAB}</span><span>9</span>`],
  ['with a link and a colon', `<a href="#1"><span>Aim:${TAB}9</span></a>`, 'Aim:'],
  ['with the number of the chapter before a tab', `<span>1${TAB}Aim${TAB}9</span>`, '1 Aim'],
])('an entry %s becomes a title, dots and a number', (_, entry, title = 'Aim') => {
  document.body.innerHTML = `<p>${entry}</p>`
  alignContentsEntries(document.body)
  // The leader is the parent of the last tab, so its siblings are the parts of the entry, whether
  // that is the link or the paragraph.
  const parts = [...(document.querySelector('.docx-leader')?.parentElement?.children ?? [])]
  // Splitting a run can leave an empty span beside the number, which does not count as a part.
  expect(parts.map(({ textContent }) => textContent).filter(Boolean)).toEqual([title, ' ', '9'])
})

test('a number behind a colon belongs to a form and stays beside it', () => {
  // The 34 behind the last tab passes as a page number, so only the colon and the missing link
  // keep the line unchanged.
  const line = `<p><span>Age:${TAB}${TAB}34</span></p>`
  document.body.innerHTML = line
  alignContentsEntries(document.body)
  expect(document.body.innerHTML).toBe(line)
})
