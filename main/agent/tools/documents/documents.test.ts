/*
 * Runs the document tools on real files in a library that each test fills for itself. A test adds
 * records and files, calls a tool by its name and compares the reply, so listing, lookup, text
 * extraction and chunking are checked together. The library variable is set through the callback
 * of libraryForEachTest and is therefore usable only inside tests and the helpers they call. The
 * text cache and the time format are tested directly, without a tool.
 */
import { rmSync, symlinkSync } from 'node:fs'
import { describe, expect, test, vi } from 'vitest'
import { ownUserData } from '../../../host/testing/own-user-data'
import { TextCache } from '../../../library/documents/text-cache'
import { bookFiles, makeZip } from '../../../library/testing/fixtures'
import { makePdf } from '../../../library/testing/pdf-fixture'
import { libraryForEachTest, type ToolLibrary } from '../testing/tool-library'
import { formatTranscriptTimestamp } from './text/transcript'

ownUserData()
let library: ToolLibrary
libraryForEachTest((created) => {
  library = created
})

/**
 * Gives undefined when the tool replies with an error, because such a reply has no text.
 */
const textOf = async (fileId: string) => (await library.call('doc.read', { fileId })).text
const namesOf = async (tool: string, input: object) =>
  (await library.call(tool, input)).items.map(({ name }) => name)

describe('finding documents', () => {
  function addDocuments() {
    library.add('/md/a/a.md', 'Nothing here', { name: 'Whale notes', mTime: 1 })
    // Ocean has no mTime, so its cTime of 3 ranks it as the newest, before Whale with 2 and Whale
    // notes with 1.
    library.add('/md/b/b.md', `${'sea '.repeat(50)}a\nWHALE sings${' on'.repeat(100)}`, {
      name: 'Ocean',
      cTime: 3,
    })
    library.add('/md/c/c.txt', 'The whale', { name: 'Whale', mTime: 2 })
    // The class of a spreadsheet is not among the supported ones, so no tool may list or find this
    // record, although its name contains "Whale".
    library.add('/spreadsheet/d/d.xlsx', '', { name: 'Whale counts' })
  }

  test('the list shows documents with text, filtered and sorted', async () => {
    addDocuments()
    expect(await namesOf('doc.list', {})).toEqual(['Ocean', 'Whale', 'Whale notes'])
    // The query is trimmed and lowercased to ".md". The path "/md/c/c.txt" contains "md" but not
    // ".md", so Whale drops out.
    expect(await namesOf('doc.list', { query: ' .MD ', sortBy: 'name' })).toEqual(['Ocean', 'Whale notes'])
    expect(await namesOf('doc.list', { classify: 'pdf' })).toEqual([])
    expect(await library.call('doc.list', { limit: 1 })).toMatchObject({
      workspaceId: 'own',
      total: 3,
      items: [{}],
    })
  })

  test('a search ranks names above text, and shows where the text matches', async () => {
    addDocuments()
    const { items } = await library.call('doc.search', { query: 'Whale' })
    // A name match gives 3 and a text match 2, so Whale gets 5. In Ocean the match is at 202 of
    // 513 characters once the line break is a space. The excerpt starts a quarter of 260 earlier,
    // at 137, and ends at 397: 63 characters, the 13 of "a WHALE sings", then 184.
    expect(items).toMatchObject([
      { name: 'Whale', score: 5, excerpt: 'The whale' },
      { name: 'Whale notes', score: 3 },
      { name: 'Ocean', score: 2, excerpt: expect.stringMatching(/^\.{3}.{63}a WHALE sings.{184}\.{3}$/) },
    ])
    expect(items[1]).not.toHaveProperty('excerpt')
    // Only the newest document is scanned, so Ocean is the sole hit although the others would
    // score higher.
    expect(await namesOf('doc.search', { query: 'whale', scanDocs: 1 })).toEqual(['Ocean'])
    expect(await library.call('doc.search', { query: ' ' })).toMatchObject({ warning: 'query is required' })
  })

  // A matching id wins over the name, and a whole name wins over a part: "whale" gives c, although
  // "Whale notes" contains it too. A path is reduced to its base name without the extension, and
  // an unknown id is tried as a name.
  test.each([
    [{ fileId: 'b', fileName: 'Whale' }, { file: { fileId: 'b' } }],
    [{ fileName: 'whale' }, { file: { fileId: 'c' } }],
    [{ fileName: '/home/me/Whale notes.md' }, { file: { fileId: 'a' } }],
    [{ fileId: 'notes' }, { file: { fileId: 'a' } }],
    [{ fileName: 'counts' }, { error: 'document not found', fileName: 'counts' }],
    [{ fileId: ' ' }, { error: 'fileId or fileName is required' }],
  ])('%j names %j', async (input, reply) => {
    addDocuments()
    expect(await library.call('doc.read', input)).toMatchObject({ scope: 'user_documents', ...reply })
  })

  test('a damaged list shows no documents', async () => {
    library.write('file.json', '[{')
    expect(await namesOf('doc.list', {})).toEqual([])
  })
})

describe('reading', () => {
  // A chunk has 12,000 characters by default. From 24,000 it would end at 36,000, behind the
  // 30,000 of the text, so nothing more follows. An offset of 99,000 is lowered to 30,000.
  test.each([
    [undefined, { offset: 0, hasMore: true, text: 'a'.repeat(12_000) }],
    [24_000, { offset: 24_000, hasMore: false, text: 'b'.repeat(6000) }],
    [99_000, { offset: 30_000, hasMore: false, text: '' }],
  ])('from offset %s', async (offset, chunk) => {
    library.add('/md/long/long.txt', 'a'.repeat(24_000) + 'b'.repeat(6000))
    expect(await library.call('doc.read', { fileId: 'long', offset })).toMatchObject({
      totalChars: 30_000,
      ...chunk,
    })
  })

  test("a PDF gives its parse's content list, else its Markdown, else its pages", async () => {
    // One path is relative to the document's own folder, the other starts at the library. Both
    // lead into pdf/p/parsed.
    const parseData = { contentPath: 'parsed/list.json', mdPath: '/pdf/p/parsed/full.md' }
    makePdf(library.add('/pdf/p/p.pdf', '', { parseData }), {
      pages: ['One', 'Two'].map((word) => `BT /F1 12 Tf 20 100 Td (${word}) Tj ET`),
    })
    // Neither parse result has been written yet, so the text comes from the PDF's pages.
    expect(await textOf('p')).toBe('One\n\nTwo')
    library.write('pdf/p/parsed/full.md', '![a](images/a.png)\n# Title')
    // The table has no text to give, so the content list counts as empty and the Markdown is read,
    // without its image.
    library.write('pdf/p/parsed/list.json', [{ type: 'table' }])
    expect(await textOf('p')).toBe('# Title')
    // Signs of emphasis are removed, but the asterisks in inline code, formulas, code blocks and
    // after a backslash are content and must stay.
    library.write('pdf/p/parsed/list.json', [
      { type: 'text', text: 'The **coin** package *is* `a*b*c` \\*' },
      { type: 'text', text: '$f^*(x) = g^*(x)$' },
      { type: 'code', code_body: 'a = b*c*d' },
      { type: 'image', image_caption: ['Figure 1'] },
    ])
    expect(await textOf('p')).toBe(
      'The coin package is `a*b*c` \\*\n\n$f^*(x) = g^*(x)$\n\na = b*c*d\n\nFigure 1',
    )
  })

  test('a phrase is found across the signs of its Markdown', async () => {
    library.add('/md/n/n.md', 'The [coin package](https://a.org/coin) reports p \\< 0.05')
    // The first phrase runs across a link and an escaped sign, so it matches only without the
    // Markdown signs. The second is part of the link's address, so it matches only the raw text.
    for (const query of ['the coin package reports p < 0.05', 'a.org/coin'])
      expect(await namesOf('doc.search', { query })).toEqual(['n'])
  })

  test("edits come before the file, and no document in the root reads as another's", async () => {
    library.add('/edited.md', 'On disk')
    library.add('/other.md', 'Other')
    const paragraph = (...words: string[]) => ({
      type: 'paragraph',
      content: words.map((text) => ({ type: 'text', text })),
    })
    const content = [paragraph('First ', 'bold', ' words'), paragraph('Second')]
    library.write('edited.md.content.json', { type: 'doc', content })
    // In the root this file would belong to both documents alike, so neither may show "Shared".
    library.write('content.json', { content: 'Shared' })
    expect([await textOf('edited'), await textOf('other')]).toEqual(['First bold words\nSecond', 'Other'])
  })

  test.each([
    ['{"body": {"text": "Inside"}}', 'Inside'],
    ['{"count": 1}', '{"count": 1}'],
    ['{"count"', undefined],
  ])('the JSON file %s reads as %s', async (content, text) => {
    library.add('/md/j/j.json', content)
    expect(await textOf('j')).toBe(text)
  })

  test('a book gives its chapters, also when they are nested too deeply to parse, else its unpacked copy', async () => {
    // This is no zip archive, so the unpacked chapters are read instead. They are ordered by
    // number, c2 before c10, and the table of contents is left out.
    const book = library.add('/epub/b/b.epub', 'no archive')
    const sentence = 'A sentence that is long enough to count as the text of a chapter.'
    for (const name of ['c10', 'c2', 'toc']) {
      library.write(`epub/b/parse/text/${name}.xhtml`, `<style>p {}</style><p>${sentence}</p>`)
    }
    expect(await textOf('b')).toBe(`[c2]\n${sentence}\n\n[c10]\n${sentence}`)
    await makeZip(book, bookFiles({ chapter: `${'<div>'.repeat(6000)}Deep<br/>text` }))
    expect(await textOf('b')).toBe('Deep text')
    await makeZip(book, bookFiles({ chapter: '<h1>Title</h1><p>Text</p>' }))
    expect(await textOf('b')).toBe('Title\n\nText')
  })

  test('a chapter that cannot be unpacked costs only itself', async () => {
    const files = bookFiles({ chapter: 'Whole', items: '<opf:item id="huge" href="huge.xhtml"/>' })
    // The huge chapter is put first in the spine, so "Whole" is reached only if reading goes on
    // after the failure.
    const spine = files['OEBPS/book.opf'].replace('<opf:spine>', '<opf:spine><opf:itemref idref="huge"/>')
    const entries = {
      ...files,
      'OEBPS/book.opf': spine,
      'OEBPS/huge.xhtml': new Uint8Array(65 * 1024 * 1024),
    }
    await makeZip(library.add('/epub/b/b.epub'), entries)
    expect(await textOf('b')).toBe('Whole')
  })

  test('neither a record, a link nor a parse result leads out of the library', async () => {
    // The content is valid JSON as well as plain text, so a failed parse can't be the reason why
    // it isn't returned.
    const secret = library.write('../secret.txt', '"key"')
    library.add('/../secret.txt', '"key"')
    library.add('/pdf/parsed/parsed.pdf', '', { parseData: { mdPath: secret } })
    library.write('noteData.json', '["All notes"]')
    // This file is inside the library but isn't the document's own, so it must not be read as its
    // parse result.
    library.add('/pdf/list/list.pdf', '', { parseData: { mdPath: '/noteData.json' } })
    library.add('/md/side/side.md')
    // The file is removed so that a link can take its name.
    rmSync(library.add('/md/linked/linked.txt'))
    for (const link of ['md/side/content.json', 'md/linked/linked.txt'])
      symlinkSync(secret, `${library.path}/${link}`)
    for (const fileId of ['secret', 'parsed', 'list', 'side', 'linked']) {
      expect(await library.call('doc.read', { fileId })).toMatchObject({
        error: 'document text not available',
      })
    }
  })
})

test('a text is extracted once for each state of its file, and the least recently used one gives way', async () => {
  const [a, b, c] = ['a', 'b', 'c'].map((name) => library.write(name, name)) as [string, string, string]
  const extract = vi.fn(async () => 'x'.repeat(1000))
  const cache = new TextCache(5000)
  const extractionsAfter = async (...paths: string[]) => {
    for (const path of paths) await cache.read(path, 'form', extract)
    return extract.mock.calls.length
  }
  // Two texts fit into the limit, so the repeated reads extract nothing new.
  expect(await extractionsAfter(a, b, a, b, a)).toBe(2)
  // The third text displaces b, because a was read last. Reading a again is therefore free, while
  // b needs a fourth extraction.
  expect(await extractionsAfter(c, a)).toBe(3)
  expect(await extractionsAfter(b)).toBe(4)
  library.write('b', 'changed')
  // The failed extraction is the fifth call. It must not be kept: the next read extracts again, as
  // the sixth, and the last one uses that result.
  extract.mockRejectedValueOnce(new Error('busy'))
  await expect(extractionsAfter(b)).rejects.toThrow('busy')
  expect(await extractionsAfter(b, b)).toBe(6)
})

describe('transcripts', () => {
  test('have stamps unless they are unwanted', async () => {
    library.add('/media/talk/talk.mp4')
    const read = (input = {}) => library.call('media.read_transcript', { fileId: 'talk', ...input })
    expect(await read()).toMatchObject({ error: 'media transcript not available' })
    // The segment without text isn't counted, so two remain. A comma before the milliseconds
    // becomes a point, a plain 3 is read as seconds, and a missing end is written "?".
    library.write('media/talk/transcriptInfo.json', [
      { timestamps: { from: '00:00:01,000', to: '00:00:02,500' }, text: ' Hello ' },
      { text: '' },
      { from: 3, content: 'world' },
    ])
    expect(await read()).toMatchObject({
      scope: 'user_media_transcripts',
      transcriptSource: 'transcriptInfo',
      segmentCount: 2,
      text: '[00:00:01.000 --> 00:00:02.500] Hello\n[00:00:03.000 --> ?] world',
    })
    expect([(await read({ includeTimestamps: false })).text, await textOf('talk')]).toEqual(
      Array(2).fill('Hello\nworld'),
    )
  })

  test('audio that was made of a text is read as that text, until it has a transcript', async () => {
    library.add('/media/talk/talk.wav')
    library.write('media/talk/original.txt', 'Read aloud')
    expect(await textOf('talk')).toBe('Read aloud')
    library.write('media/talk/transcriptInfo.json', [{ text: 'Heard' }])
    expect(await textOf('talk')).toBe('Heard')
  })

  // 3661.5 seconds are one hour, one minute and 1.5 seconds. Hours may exceed two digits, numbers
  // may come as strings, negative times become zero, and a missing time gives an empty stamp.
  test.each([
    [3661.5, '01:01:01.500'],
    ['360000.25', '100:00:00.250'],
    [-1, '00:00:00.000'],
    ['00:01:02', '00:01:02.000'],
    [undefined, ''],
  ])('the time %j is written %j', (value, stamp) => {
    expect(formatTranscriptTimestamp(value)).toBe(stamp)
  })
})
