// @vitest-environment jsdom
import { render } from '@testing-library/react'
import { when } from 'mobx'
import { expect, test, vi } from 'vitest'
import { customEvents, eventBus } from '../../common/events'
import type { LibraryFileRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import '../../dev/test-dom'
import { KitProvider, toast } from '../../kit'
import { createLibraryStores } from '../../library'
import { WorkspaceSession } from '../../library/session'
import { MarkdownRenderer, prepareMarkdown } from '../../markdown'
import type { TranslateStartParams } from '../../translation'
import { scriptedService, translated } from '../../translation/testing/scripted-service'
import type { PanelItem } from './model/parse-item'
import { ParsedDocument } from './parsed-document'
import css from './view/markdown-block.module.css'
import { MarkdownImage, parsedMarkdownComponents, ResultFolder } from './view/markdown-components'

// Only `getLocalFileUrl` is replaced. Its plain prefix keeps the resolved path visible in the
// picture tests: `/result/images/a.png` becomes `file:/result/images/a.png`.
vi.mock('../../common/addresses', async (original) => ({
  ...(await original()),
  getLocalFileUrl: (path: string) => `file:${path}`,
}))

const FLAT = '/a/extracted/content-list.json'
/**
 * The record names only `FLAT`; this list has to be found from that path, in the same folder.
 */
const PER_PAGE = '/a/extracted/content_list_v2.json'
/**
 * Each call creates a new `parseData` object. `setFile` compares it by identity, so passing
 * `converted()` counts as a new conversion although the path is the same.
 */
const converted = () =>
  ({ fileId: 'a', workspaceId: 'one', parseData: { contentPath: FLAT } }) as LibraryFileRecord
const listOf = (...texts: string[]) =>
  JSON.stringify(texts.map((text) => ({ type: 'text', text, bbox: [0, 0, 1, 1], page_idx: 0 })))
const params = {
  fileId: 'a',
  lang: 'de',
  translateId: 'de-s',
  signalId: 'x',
  providerType: 'service',
  pluginId: 's',
  serviceId: 's',
  modelId: 'm',
} as TranslateStartParams

/**
 * `files` is looked up at each read, so a test can change an entry later to imitate a conversion
 * that overwrites its result. A path without an entry reads as null.
 */
async function open(
  files: Record<string, string>,
  reply: Parameters<typeof scriptedService>[0] = translated,
) {
  const library = new FakeLibrary('one')
  const { host } = fakeHost({ ...library.answers, 'file.readFile': (path) => files[path] ?? null })
  const { service, sent } = scriptedService(reply)
  const { translatesStore } = createLibraryStores(host, new WorkspaceSession())
  const document = new ParsedDocument(host, { translateService: service, translatesStore }, converted())
  // This loads although the file is the same, because nothing has been loaded before. It resolves
  // after a failure too, which the table below relies on.
  await document.setFile(document.file)
  return { document, translations: document.translations, host, sent }
}

// A valid list wins even when it has no items: `[[]]` gives none, not the flat text. Broken JSON
// falls back to the flat list, and with neither file the content is `failed`.
test.each([
  [{ [PER_PAGE]: '[[]]', [FLAT]: listOf('flat') }, { items: [] }],
  [{ [PER_PAGE]: '[[{', [FLAT]: listOf('flat') }, { items: [{ text: 'flat' }] }],
  [{}, { status: 'failed', error: { message: 'content-list 不是数组格式' } }],
])('the per-page list is preferred while it is valid: %#', async (files, content) => {
  expect((await open(files)).document.content).toMatchObject(content)
})

test('an item that is clicked before the layout has loaded is still shown in the PDF', async () => {
  const block = { type: 'text', bbox: [0, 0, 1, 1], text: 'New' }
  const layout = { pdf_info: [{ page_idx: 0, page_size: [9, 9], para_blocks: [block] }] }
  const files = { [FLAT]: listOf('Old'), '/a/extracted/layout.json': JSON.stringify(layout) }
  const { document } = await open(files)
  const messages = vi.fn()
  eventBus.on(customEvents.RendererMessage, messages)
  files[FLAT] = listOf('New')
  // Not awaited, since `setFile` resolves only after the layout has loaded. The next line waits
  // for the new items alone, so `locate` itself has to wait for the layout; the empty one set with
  // the new items would give no position and no message.
  void document.setFile(converted())
  await when(() => document.items.some((item) => item.type === 'text' && item.text === 'New'))
  await document.locate(document.items[0] as PanelItem)
  expect(messages).toHaveBeenCalledOnce()
})

test('a conversion during a translation does not assign results to other paragraphs', async () => {
  const files = { [FLAT]: listOf('One', 'Two') }
  const { document, translations } = await open(files)
  // Started without waiting, so the run holds the items One and Two while the conversion below
  // replaces them with Two and Three.
  const running = translations.startTranslate(params)
  files[FLAT] = listOf('Two', 'Three')
  await Promise.all([document.setFile(converted()), running])
  // Two was at position 1 when it was sent and is at 0 now. The finished run matches the stored
  // records to the current items again, so its text follows it, and Three stays without a
  // translation.
  expect([...translations.shown]).toEqual([[0, { translatedText: '译Two' }]])
  // Deleting the translation that is shown also returns the view to the original, which clears
  // `translateParams` and `shown`.
  await translations.delete('de-s')
  expect([
    translations.translateParams,
    translations.shown.size,
    translations.translateContents.size,
  ]).toEqual([undefined, 0, 0])
})

test('translating a part of a document keeps the translations of the rest for the next conversion', async () => {
  const files = { [FLAT]: listOf('One', 'Two', 'Three') }
  const { document, translations } = await open(files)
  await translations.startTranslate(params)
  files[FLAT] = listOf('Two')
  await document.setFile(converted())
  // This run covers Two alone but stores under the same `translateId`. The earlier records are
  // handed to `toStoredRecords`, so those of One and Three must survive it.
  await translations.startTranslate(params)
  files[FLAT] = listOf('One', 'Two', 'Three')
  await document.setFile(converted())
  expect([...translations.shown.values()].map(({ translatedText }) => translatedText)).toEqual([
    ...['译One', '译Two', '译Three'],
  ])
})

test('a translation stays readable when translating again fails', async () => {
  // `request` counts from 0: the first run is translated, and the second gets the error.
  const { translations } = await open({ [FLAT]: listOf('One') }, (texts, request) =>
    request ? new Error('The service is down') : translated(texts),
  )
  await translations.startTranslate(params)
  await translations.startTranslate(params)
  // The second start empties `shown`, so the text seen here was filled in again from the stored
  // records after the failure.
  expect([...translations.shown]).toEqual([[0, { translatedText: '译One' }]])
})

test('no request is sent and nothing is written while the stored translations cannot be read', async () => {
  const { translations, host, sent } = await open({ [FLAT]: listOf('One') })
  // Written after `open` has loaded the document, so it is the run's own read of the store that
  // meets the damaged contents.
  await host.file.saveFileData(FLAT, { fileName: 'translates', contents: 'damaged' }, 'one')
  await translations.startTranslate(params)
  expect(sent).toEqual([])
  expect(await host.file.readFileData(FLAT, 'translates', 'one')).toEqual({ translates: 'damaged' })
})

test('translations that were stored as an object are found', async () => {
  const { document, translations, host } = await open({ [FLAT]: listOf('One') })
  const contents = { 'de-s': [{ index: 0, translatedText: 'Eins' }] }
  await host.file.saveFileData(FLAT, { fileName: 'translates', contents }, 'one')
  // The records were saved after the first load, so they must be read again before `switchView`
  // looks them up. The unchanged text is not replaced, but its translations are still loaded.
  await document.load()
  translations.switchView('translated', params)
  expect([...translations.shown]).toEqual([[0, { translatedText: 'Eins' }]])
})

test('a notice says when a document has no text to translate', async () => {
  const notice = vi.spyOn(toast, 'error')
  // A text of digits alone yields no translation units, so the start returns before it sets
  // `translateParams`.
  const { translations } = await open({ [FLAT]: listOf('12') })
  await translations.startTranslate(params)
  expect(notice).toHaveBeenCalledOnce()
  expect(translations.translateParams).toBeUndefined()
})

// Rows without an address expect no `img` at all, as one without `src` would give null instead of
// undefined. They cover paths that climb out of the result folder, also with backslashes, absolute
// paths, and file and web addresses.
test.each([
  ['images/a.png', 'file:/result/images/a.png'],
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
  ...['../a.png', 'images\\..\\..\\a.png', '/etc/a.png', 'file:///a.png', 'https://a.org/a.png'].map(
    (path) => [path],
  ),
] as [string, string?][])('the picture %s', (path, address) => {
  const { container } = render(
    <KitProvider env="test">
      <ResultFolder value="/result">
        <MarkdownImage src={path} />
      </ResultFolder>
    </KitProvider>,
  )
  expect(container.querySelector('img')?.getAttribute('src')).toBe(address)
})

// The escaped dollar must stay text and not pair with those around `x`, and the quote must still
// be recognised as a note.
test('a footnote with a dollar sign and a formula is drawn', async () => {
  await prepareMarkdown()
  const { container } = render(
    <KitProvider env="test">
      <MarkdownRenderer
        source="> *It* costs \$5 🌐 for $x$"
        components={parsedMarkdownComponents}
        enableMath
      />
    </KitProvider>,
  )
  expect(container.querySelector('blockquote')?.className).toBe(css.translatorNote)
})
