/*
 * Sends HTML through the request handler and reads the XML of the Word file that it saves, so the
 * thread, the library and the saving are tested together. The dialog is replaced by a function
 * that returns the target, or undefined for a cancelled one.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { GroupContext } from '../../host'
import type { FileDialog } from '../../platform'
import { serve, temporaryLibrary } from '../testing/fixtures'
import { exportDocxRequests } from './export-docx'

const place = temporaryLibrary()

function exportDoc(html: string, save: (dialog: FileDialog) => string | undefined) {
  const context = { platform: { dialogs: { save: async (dialog: FileDialog) => save(dialog) } } }
  return exportDocxRequests(context as unknown as GroupContext)['file.exportDoc']?.({ name: 'a/b' }, html)
}

/**
 * Needs the program `unzip` on the host. `part` names the XML file in the archive's folder "word",
 * such as "styles".
 */
async function writtenXml(html: string, part = 'document'): Promise<string> {
  const target = join(place.sources, 'out.docx')
  expect(await exportDoc(html, () => target)).toEqual({ success: true })
  return execFileSync('unzip', ['-p', target, `word/${part}.xml`], { encoding: 'utf8' })
}

test('the font of the body becomes the default of the document', async () => {
  const styles = await writtenXml(
    '<body style="font-size:10.5pt;font-family:Noto Serif"><p>a</p></body>',
    'styles',
  )
  // Word counts font sizes in half points, so 10.5pt becomes 21.
  expect(styles).toMatch(/<w:rFonts w:ascii="Noto Serif"[^>]*>\s*<w:sz w:val="21"/)
})

const cell = (width: number, attributes = '', content = 'a') =>
  `<td ${attributes} style="width:${width}px"><p>${content}</p></td>`
const table = (...rows: string[]) => `<table>${rows.map((cells) => `<tr>${cells}</tr>`).join('')}</table>`

// A pixel is 15 twentieths of a point, so 96px give 1440. In the second table, the last row sets
// the first column to 40px. The merged 96px then leave 56px for the second, and 136px less 56px
// leave 80px for the third.
test.each([
  ['a title above them', [cell(576, 'colspan="2"'), cell(96) + cell(480)], [1440, 7200]],
  [
    'merged cells in each row',
    [
      cell(96, 'colspan="2" rowspan="2"') + cell(480, 'colspan="2"'),
      cell(80) + cell(400),
      cell(40) + cell(136, 'colspan="2"') + cell(400),
    ],
    [600, 840, 1200, 6000],
  ],
])('the columns of a table keep their widths with %s', async (_, rows, widths) => {
  const xml = await writtenXml(table(...rows))
  expect([...xml.matchAll(/<w:gridCol w:w="(\d+)"/g)].map(([, width]) => Number(width))).toEqual(widths)
  expect(xml).not.toContain('<w:gridSpan w:val="0"/>')
})

test('characters that XML forbids are dropped, and all others stay', async () => {
  const xml = await writtenXml('<p>a\u0001b&#2;c&#x1f;d\uffffe\ud800f 😀 &#233; &amp;#1; &amp;lt;</p>')
  expect(xml).toContain('>abcdef 😀 é &amp;#1; &amp;lt;<')
})

test('the host fetches no picture, however its tag is written', async () => {
  const requests: unknown[] = []
  const outside = await serve((request, response) => response.end(String(requests.push(request.url))))
  // The second tag hides a data URL in another attribute, and the third becomes a tag only once
  // the control character is dropped. The last starts with a data URL and repeats the attribute.
  const pictures = [
    `<img src="${outside}/plain">`,
    `<IMG alt=' src="data:image/png;base64,AA"' src=${outside}/bare>`,
    `<im\u0001g src="${outside}/joined">`,
    `<img src="data:image/png;base64,AA" src="${outside}/twice">`,
  ]
  expect(await writtenXml(`<p>before${pictures.join('')}after</p>`)).toMatch(/before.*after/s)
  expect(requests).toEqual([])
})

test('a cancelled dialog and a failed write are told apart', async () => {
  const cancelled = await exportDoc('<p>a</p>', (dialog) => {
    expect(dialog).toMatchObject({ title: 'Export Document', defaultPath: 'a-b.docx' })
    return undefined
  })
  expect(cancelled).toEqual({ success: false, message: 'cancel' })
  // The target is an existing folder, so the file can't take its place.
  expect(await exportDoc('<p>a</p>', () => place.sources)).toEqual({ success: false, message: 'error' })
})
