/*
 * Pairs of names go through foldName and the results are compared: equal where a disk may find one
 * file under both names, different where two files must stay apart.
 */
import { expect, test } from 'vitest'
import { foldName } from './fold-name'

test.each([
  ['NoteData.JSON', 'noteData.json'],
  ['Re\u0301sume\u0301.pdf', 'r\u00e9sum\u00e9.pdf'],
  ['tag\u017f.json', 'tags.json'],
  ['\ufb01le.json', 'file.json'],
  ['note\u200cData.json', 'noteData.json'],
  ['file.json. .', 'file.json'],
  ['file.json::$DATA', 'file.json'],
  ['Media./a /x.MP4', 'media/a/x.mp4'],
])('a disk may find %j as %j', (one, other) => {
  expect(foldName(one)).toBe(foldName(other))
})

// The colon in "Part 1: Start.pdf" has no second colon with a dollar sign after it, so STREAM
// removes nothing.
test.each([
  ['a.b.pdf', 'ab.pdf'],
  ['Part 1: Start.pdf', 'Part 1: End.pdf'],
  ['résumé.pdf', 'resume.pdf'],
  ['.git', 'git'],
  ['a/../b', 'a/b'],
])('%j and %j are different files', (one, other) => {
  expect(foldName(one)).not.toBe(foldName(other))
})
