// @vitest-environment jsdom
import { setTimeout } from 'node:timers/promises'
import { fireEvent, render, screen, within } from '@testing-library/react'
import { expect, test } from 'vitest'
import '../../dev/test-dom'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'

const library = new FakeLibrary('first')
const media = { path: '/media/talk.mp4', classify: 'media' } as const
// One cover lies in the library and one on the web. Both addresses end in cover.png, so the
// selector in the first test would find either.
library.addFiles(
  'first',
  { ...media, fileId: 'talk', name: 'talk', coverUrl: '/media/cover.png' },
  { ...media, fileId: 'film', name: 'film', coverUrl: 'https://stranger.example/cover.png' },
)
// Gives "talk" a subtitle, so that transcribing it has something to replace.
library.parts.set('first/media/talk.mp4:transcriptInfo', [{ text: 'One' }])
const fake = fakeHost({ ...library.answers, 'setting.getSetting': () => ({ language: 'en' }) })
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel

/**
 * These modules are imported only now because `stores.ts` creates its stores with the host as soon
 * as it is loaded. Static imports would run before the globals above are set.
 */
const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { stores } = await import('../../stores')
const { session } = await import('../../library/session')
const { BatchTaskPanel } = await import('./batch-task-panel')

async function showPanel() {
  await session.enter()
  const { baseElement } = render(
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <BatchTaskPanel
          open
          onOpenChange={() => {}}
          forms={{
            translate: () => null,
            toMd: undefined,
            // Stands in for the real form and submits an empty config at once, so the tests reach
            // the panel's own question directly.
            transcript: ({ submit }) => (
              <button type="button" onClick={() => submit({})}>
                Start
              </button>
            ),
          }}
        />
      </StoresProvider>
    </KitProvider>,
  )
  // The panel opens with translation, which lists only PDF files. The two recordings appear after
  // this switch.
  fireEvent.click(screen.getByText('Transcription'))
  return baseElement
}

test('covers are shown from the library, and none is loaded from the web', async () => {
  const panel = await showPanel()
  await screen.findByRole('checkbox', { name: /film/ })
  const covers = [...panel.querySelectorAll<HTMLImageElement>('img[src$="cover.png"]')]
  // The list must have exactly this one entry, so a cover from the web would fail the test as
  // well.
  expect(covers.map(({ src }) => src)).toEqual([expect.stringContaining('first.library')])
})

test('a double click on the start asks only once whether subtitles may be replaced', async () => {
  await showPanel()
  fireEvent.click(await screen.findByRole('checkbox', { name: /talk/ }))
  const start = screen.getByRole('button', { name: 'Start' })
  fireEvent.click(start)
  // Follows without an `await`, so it arrives before the question from the first click can be
  // answered.
  fireEvent.click(start)
  const name = 'Replace existing subtitles?'
  const question = await screen.findByRole('dialog', { name })
  fireEvent.click(within(question).getByRole('button', { name: 'Cancel' }))
  // Leaves time for a second question to open. Checked right after the cancel, its absence would
  // prove little.
  await setTimeout(50)
  expect(screen.queryByRole('dialog', { name })).toBeNull()
})
