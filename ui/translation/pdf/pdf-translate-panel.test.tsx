// @vitest-environment jsdom
import '../../dev/test-dom'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { host, hostChannel } from '../../common/host'
import { type Stores, StoresProvider } from '../../common/inject'
import { SettingStore } from '../../common/setting-store'
import { KitProvider } from '../../kit'
import { PdfTranslatePanel, type PdfTranslatePanelProps } from './pdf-translate-panel'

/**
 * Vitest moves `vi.mock` above the imports, so the function that its factory uses has to be
 * hoisted as well.
 */
const exec = vi.hoisted(() => vi.fn())
vi.mock('../../common/host', async () => {
  const { fakeHost } = await import('../../dev/fake-host')
  return fakeHost({
    'agent.getServices': () => ({ success: true, data: [] }),
    'app.actionTrack': () => undefined,
    'setting.changeSetting': () => ({}),
    'plugin.exec': exec,
  })
})

// Unmounts the panel, so that queries on `screen` find only the one of the current test.
afterEach(cleanup)

/**
 * Supplies only part of the stores, hence the cast. The 'PDF2ZH' entry makes the plugin count as
 * installed.
 */
const showPanel = (props: PdfTranslatePanelProps) => {
  const pluginStore = {
    mainConfig: new Map([['PDF2ZH', {}]]),
    pluginConfig: {},
    // Has to return a promise, because the form calls `catch` on the result.
    mergePluginConfig: async () => {},
  }
  const settingStore = new SettingStore(host, hostChannel)
  render(
    <KitProvider env="test">
      <StoresProvider value={{ pluginStore, settingStore } as unknown as Stores}>
        <PdfTranslatePanel {...props} />
      </StoresProvider>
    </KitProvider>,
  )
}

test('the history comes with what is above it, so that it never moves away from a press', async () => {
  let answer = (_reply: object) => {}
  // Keeps the plugin's answer pending until the test calls `answer`, so the loading state can be
  // inspected.
  exec.mockReturnValue(
    new Promise((resolve) => {
      answer = resolve
    }),
  )
  showPanel({ translateContents: new Map([['en-google-PDF2ZH', { path: { dual: '/dual.pdf' } }]]) })
  const history = () => screen.queryByRole('button', { name: /Translation History/ })
  await screen.findByRole('status')
  expect(history()).toBeNull()
  // Both default services are off and no others are listed, so the panel gets an empty list and
  // shows the notice in place of the form.
  answer({ success: true, data: { serviceEnabledMap: { google: false, bing: false } } })
  await screen.findByText(/needs an AI service/)
  expect(history()).not.toBeNull()
})

test('a double click starts only one translation', async () => {
  exec.mockResolvedValue({ success: true, data: { serviceEnabledMap: {} } })
  const startTranslate = vi.fn()
  showPanel({ startTranslate })
  const button = await screen.findByRole('button', { name: 'Translate' })
  // Both clicks fire before the first `submit` gets past its wait, so only the check of `detail`
  // can stop the second.
  for (const detail of [1, 2]) fireEvent.click(button, { detail })
  // The start comes after the glossary has loaded, so it can't be expected right after the clicks.
  await vi.waitFor(() => expect(startTranslate).toHaveBeenCalled())
  expect(startTranslate).toHaveBeenCalledOnce()
})
