// @vitest-environment jsdom
import '../../dev/test-dom'
import { render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { host, hostChannel } from '../../common/host'
import { type Stores, StoresProvider } from '../../common/inject'
import { SettingStore } from '../../common/setting-store'
import { KitProvider } from '../../kit'
import { PdfTranslatePanel } from './pdf-translate-panel'

const exec = vi.hoisted(() => vi.fn())
vi.mock('../../common/host', async () => {
  const { fakeHost } = await import('../../dev/fake-host')
  return fakeHost({
    'agent.getServices': () => ({ success: true, data: [] }),
    'plugin.exec': exec,
  })
})

test('the history comes with what is above it, so that it never moves away from a press', async () => {
  let answer = (_reply: object) => {}
  exec.mockReturnValue(
    new Promise((resolve) => {
      answer = resolve
    }),
  )
  const stores = {
    pluginStore: { mainConfig: new Map([['PDF2ZH', {}]]), pluginConfig: {} },
    settingStore: new SettingStore(host, hostChannel),
  } as unknown as Stores
  const translateContents = new Map([['en-google-PDF2ZH', { path: { dual: '/dual.pdf' } }]])
  render(
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <PdfTranslatePanel translateContents={translateContents} />
      </StoresProvider>
    </KitProvider>,
  )
  const history = () => screen.queryByRole('button', { name: /Translation History/ })
  await screen.findByRole('status')
  expect(history()).toBeNull()
  answer({ success: true, data: { serviceEnabledMap: { google: false, bing: false } } })
  await screen.findByText(/needs an AI service/)
  expect(history()).not.toBeNull()
})
