// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest'
import { paperFeed } from '../../tests/stand-ins/arxiv'
import { customEvents, eventBus } from '../common/events'
import type { DownloadProgress, WorkspaceRecord } from '../common/types'
import { fakeHost } from '../dev/fake-host'
import { FakeLibrary } from '../dev/fake-library'
import { WorkspaceSession } from '../library/session'
import { createLibraryStores } from '../library/stores'
import { ArxivApi } from './api'
import { parseFeed } from './atom'
import type { ArxivPaper } from './paper'
import { PaperShelf } from './shelf'

/**
 * Its id is `2401.00001v2`. The tests share this object, so they spread it into a new one to vary
 * a field.
 */
const [paper] = parseFeed(paperFeed([1])) as [ArxivPaper]

/**
 * Opens a shelf on a fake host and library. The answers are copied here, so a test that replaces
 * one has to do so before this call.
 */
async function openShelf(library = new FakeLibrary('one', 'two')) {
  // `file.downloadFiles` answers without reporting anything, so a download stays running until the
  // test reports its end.
  const fake = fakeHost({
    ...library.answers,
    'get-arxiv-url': () => '',
    'file.downloadFiles': () => undefined,
  })
  const stores = createLibraryStores(fake.host, new WorkspaceSession())
  await stores.dataStore.initData()
  const shelf = new PaperShelf(fake.host, stores, new ArxivApi(fake.hostChannel))
  // The shelf hears of progress only while it follows the host; the returned function ends that
  // after the test.
  onTestFinished(shelf.follow())
  const switchTo = (index: number) =>
    stores.workspaceStore.setCurWorkspace(library.workspaces[index] as WorkspaceRecord)
  return { library, fake, shelf, switchTo }
}

/**
 * Leaving out `isListed` stands for a file that has arrived but isn't in the library yet.
 */
const report = (status: DownloadProgress['status'], progress: number, isListed?: true) =>
  eventBus.emit(customEvents.updateDownloadFileProgress, { uuid: paper.arxivId, status, progress, isListed })

test('a download that ends after a switch marks the paper in the workspace that asked for it', async () => {
  const { library, fake, shelf, switchTo } = await openShelf()
  // With an empty `pdfLink` the address has to be made from the id, as the request below shows.
  await shelf.downloadArxivPapers([{ ...paper, pdfLink: '' }], { folderId: 'f' })
  expect(fake.requests.at(-1)?.[1]).toMatchObject([
    { url: 'https://arxiv.org/pdf/2401.00001v2.pdf', name: 'Paper 1: C++ in R&D as a Training Signal' },
  ])
  await switchTo(1)
  report('downloaded', 100, true)
  // The result is kept under the first workspace, so the second one sees neither the status nor a
  // star.
  expect([shelf.downloadState(paper).downloadStatus, shelf.favourites]).toEqual(['pending', []])

  // Returning makes the shelf's autorun store the favourite. Nothing here awaits that write, hence
  // `waitFor`.
  await switchTo(0)
  await vi.waitFor(() => expect(library.shelf('one').arxiv).toMatchObject([{ downloadStatus: 'downloaded' }]))
  expect(library.shelf('two').arxiv).toEqual([])
})

test("a paper that can't be listed does not count as downloaded", async () => {
  const library = new FakeLibrary()
  // Makes the library entry fail although the file itself arrives.
  library.answers['file.updateData'] = () => Promise.reject(new Error('No space left'))
  const { fake, shelf } = await openShelf(library)
  await shelf.downloadArxivPapers([paper], { folderId: '' })
  report('downloaded', 100)
  expect(shelf.downloadState(paper).downloadStatus).toBe('downloading')

  // Keeps the expected error out of the test's output.
  vi.spyOn(console, 'error').mockReturnValue()
  fake.push('renderer-message', {
    type: 'download-file-done',
    data: { uuid: paper.arxivId, metadata: { fileId: 'a', path: '/pdf/a/a.pdf' }, folderId: '' },
  })
  await vi.waitFor(() => expect(shelf.downloadState(paper).downloadStatus).toBe('failed'))
  expect(library.shelf().arxiv).toEqual([])
})

test('a star that is set during a download stores no ring', async () => {
  const { library, shelf } = await openShelf()
  await shelf.downloadArxivPapers([paper], { folderId: '' })
  report('downloading', 40)
  await shelf.toggleFavourite(paper)
  // The stored record says `pending` with 0, but a running download takes precedence, so 40 is
  // still shown.
  expect(shelf.downloadState(shelf.withFavourite(paper))).toEqual({
    downloadStatus: 'downloading',
    progress: 40,
  })
  expect(library.shelf().arxiv).toMatchObject([{ downloadStatus: 'pending', progress: 0, isFavorate: true }])
})

test('a stored favourite with a ring or with missing fields can be shown', async () => {
  const library = new FakeLibrary()
  // `null` for the authors and the missing title fall back to empty values one by one, so the
  // record isn't lost.
  library.shelf().arxiv = [{ arxivId: '1', authors: null, downloadStatus: 'downloading', progress: 7 }]
  const { shelf } = await openShelf(library)
  expect(shelf.favourites).toMatchObject([{ title: '', authors: [], downloadStatus: 'pending', progress: 0 }])
})

test('a favourite that was stored without its archive keeps its star, and can lose it', async () => {
  const library = new FakeLibrary()
  const [old] = parseFeed(paperFeed([1]).replaceAll(paper.arxivId, 'hep-th/9901001v1')) as [ArxivPaper]
  // The stored id lacks `hep-th/`, but the record's `absLink` still has it, and `asFavourite`
  // takes the id from there. That is how `withFavourite` finds the match.
  library.shelf().arxiv = [{ ...old, arxivId: '9901001v1', isFavorate: true }]
  const { shelf } = await openShelf(library)
  const favourite = shelf.withFavourite(old)
  expect(favourite.isFavorate).toBe(true)
  await shelf.toggleFavourite(favourite)
  expect(library.shelf().arxiv).toEqual([])
})
