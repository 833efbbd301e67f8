/*
 * Checks when `readTextEdits` reports a text, using a fake host that serves a file's own bytes
 * and, if given, an edited document beside them.
 */
import { expect, test } from 'vitest'
import type { LibraryFileRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { buildRichTextFileDocument } from '../../rich-text/markdown'
import { readTextEdits } from './text-edits'

const edits = (ext: string, ownText: string, editedText?: string) => {
  const { host } = fakeHost({
    'file.readFileData': () => ({
      content: editedText === undefined ? null : buildRichTextFileDocument(editedText, 'a', ext),
    }),
    'file.readFileUint8': () => new TextEncoder().encode(ownText),
  })
  const file: LibraryFileRecord = {
    fileId: 'a',
    name: 'a',
    classify: 'md',
    path: `/md/a/a.${ext}`,
    ext: `.${ext}`,
  }
  return readTextEdits(host, file, ownText)
}

test('only an edited document replaces the text of its file', async () => {
  expect(await edits('md', 'Some  \n\n\ntext')).toBeUndefined()
  // The stored document equals what importing the file gives, so it holds no edits.
  expect(await edits('md', 'Some  \n\n\ntext', 'Some  \n\n\ntext')).toBeUndefined()
  expect(await edits('md', 'Some text', '# a\n\nOther **text**')).toBe('# a\n\nOther **text**')
  // Plain text sits in a code block, and its fence must not reach the result.
  expect(await edits('txt', 'Some text', 'Other text')).toBe('Other text')
})
