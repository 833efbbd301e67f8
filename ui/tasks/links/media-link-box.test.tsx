// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import '../../dev/test-dom'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'

/**
 * Each lookup of a link is answered with a failure, which is what turns the links sent below into
 * failed tasks.
 */
const fake = fakeHost({
  ...new FakeLibrary('first').answers,
  'setting.getSetting': () => ({ language: 'en' }),
  'plugin.getYtdlpDownloadInfo': () => ({ success: false, error: { message: 'No video' } }),
})
// Both globals must be set before the application's modules load. Static imports would be hoisted
// above these lines, so those modules are imported dynamically below.
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel

const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { stores } = await import('../../stores')
const { session } = await import('../../library/session')
const { MediaLinkBox } = await import('./media-link-box')

test('a link that fails returns to the field, unless another one is being typed', async () => {
  await session.enter()
  render(
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <MediaLinkBox />
      </StoresProvider>
    </KitProvider>,
  )
  const field = screen.getByRole<HTMLInputElement>('textbox')
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  const send = (link: string) => {
    type(link)
    fireEvent.click(screen.getByRole('button', { name: 'Parse' }))
    expect(field.value).toBe('')
  }
  // Failed tasks stay in the store, so the second wait expects both: `['failed', 'failed']`.
  const waitForFailures = (count: number) =>
    waitFor(() => {
      const states = stores.pluginStore.getAllFileTaskStates().map(({ status }) => status)
      expect(states).toEqual(Array(count).fill('failed'))
    })

  send('https://localhost/a')
  await waitForFailures(1)
  await waitFor(() => expect(field.value).toBe('https://localhost/a'))

  send('https://localhost/b')
  // Typing right after the submit marks the field as typed before the failure arrives, so the
  // second link must not come back.
  type('https://loc')
  await waitForFailures(2)
  expect(field.value).toBe('https://loc')
})
