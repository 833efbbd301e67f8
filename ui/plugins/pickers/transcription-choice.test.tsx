// @vitest-environment jsdom
import { render } from '@testing-library/react'
import { observer } from 'mobx-react-lite'
import { expect, test, vi } from 'vitest'
import { fakeHost } from '../../dev/fake-host'
import { FakePlugins, installed } from '../../dev/fake-plugins'
import '../../dev/test-dom'

const plugins = new FakePlugins()
const fake = fakeHost(plugins.answers)
globalThis.SIVU = fake.host
const { StoresProvider } = await import('../../common/inject')
const { PluginStore, useTranscriptionChoice } = await import('..')

test('a new language leaves the remembered model alone while models are being loaded', async () => {
  plugins.installed = [installed('Whisper', { category: 'ASR' })]
  plugins.answers['plugin.exec'] = () => new Promise(() => {})
  const remembered = { serviceId: 'Whisper', modelId: 'large', language: 'auto' }
  const settingStore = { settings: { agentTranscriptCached: remembered }, updateSetting: vi.fn() }
  const pluginStore = new PluginStore(fake.host, fake.hostChannel, settingStore)
  await pluginStore.initData()

  let choice: ReturnType<typeof useTranscriptionChoice> | undefined
  const Form = observer(() => {
    choice = useTranscriptionChoice()
    return null
  })
  render(
    <StoresProvider value={{ pluginStore, settingStore } as never}>
      <Form />
    </StoresProvider>,
  )
  choice?.change({ language: 'ja' })
  expect(settingStore.updateSetting.mock.calls).toEqual([
    ['agentTranscriptCached', { ...remembered, language: 'ja' }],
  ])
})
