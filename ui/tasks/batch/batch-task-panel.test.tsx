// @vitest-environment jsdom
import { setTimeout } from 'node:timers/promises'
import { fireEvent, render, screen, within } from '@testing-library/react'
import { expect, test } from 'vitest'
import '../../dev/test-dom'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'

const library = new FakeLibrary('first')
library.addFiles('first', { fileId: 'talk', name: 'talk', path: '/media/talk.mp4', classify: 'media' })
library.parts.set('first/media/talk.mp4:transcriptInfo', [{ text: 'One' }])
const fake = fakeHost({ ...library.answers, 'setting.getSetting': () => ({ language: 'en' }) })
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel

const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { stores } = await import('../../stores')
const { session } = await import('../../library/session')
const { BatchTaskPanel } = await import('./batch-task-panel')

test('a double click on the start asks only once whether subtitles may be replaced', async () => {
  await session.enter()
  render(
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <BatchTaskPanel
          open
          onOpenChange={() => {}}
          forms={{
            translate: () => null,
            toMd: undefined,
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
  fireEvent.click(screen.getByText('Transcription'))
  fireEvent.click(await screen.findByRole('checkbox', { name: /talk/ }))
  const start = screen.getByRole('button', { name: 'Start' })
  fireEvent.click(start)
  fireEvent.click(start)
  const name = 'Replace existing subtitles?'
  const question = await screen.findByRole('dialog', { name })
  fireEvent.click(within(question).getByRole('button', { name: 'Cancel' }))
  await setTimeout(50)
  expect(screen.queryByRole('dialog', { name })).toBeNull()
})
