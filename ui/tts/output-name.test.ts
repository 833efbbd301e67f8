/*
 * Checks which source gives the finished file its name, in the order typed name, imported file,
 * first usable line, time, and which endings count as an extension.
 */
import { expect, test } from 'vitest'
import { buildAutoTTSFileName, stripFileExtension } from './output-name'

// The 47 letters and the emoji take 49 UTF-16 units, so a plain cut at 48 would split the emoji.
test.each([
  [{ typedName: 'a: "b" .mp3', sourceName: 'book', text: 'Text' }, 'a b'],
  [{ typedName: '???', sourceName: 'Lecture 1.2', text: 'Text' }, 'Lecture 1.2'],
  [{ sourceName: 'report.v2', text: 'Text' }, 'report.v2'],
  [{ text: '\n ::: \r\nHe said: yes\nNo' }, 'He said yes'],
  [{ text: `${'a'.repeat(47)}🙂 and more` }, 'a'.repeat(47)],
  [
    { text: 'It was a bright cold day in April, and the clocks were striking' },
    'It was a bright cold day in April, and the',
  ],
  [{ text: '长'.repeat(60) }, expect.stringMatching(/^长{40,48}$/)],
  [{ text: '***' }, expect.stringMatching(/^tts-\d{8}-\d{6}$/)],
])('%j is named %s', (sources, name) => expect(buildAutoTTSFileName(sources)).toEqual(name))

// One call removes one ending: "report.v2.txt" keeps ".v2", which a second call would take too.
test.each([
  ['notes.txt', 'notes'],
  ['report.v2.txt', 'report.v2'],
  ['Dr. Smith', 'Dr. Smith'],
  ['Lecture 1.2', 'Lecture 1.2'],
])('%s without its extension is %s', (name, stem) => expect(stripFileExtension(name)).toBe(stem))
