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

async function openForm(remembered?: object) {
  plugins.installed = [installed('Whisper', { category: 'ASR' })]
  // `updateSetting` only records its calls, so the remembered choice stays as it was given.
  const settingStore = { settings: { agentTranscriptCached: remembered }, updateSetting: vi.fn() }
  const pluginStore = new PluginStore(fake.host, fake.hostChannel, settingStore)
  await pluginStore.initData()
  // Each render puts the newest choice here, since a value returned directly would stay that of
  // the first render.
  const shown: { choice?: ReturnType<typeof useTranscriptionChoice> } = {}
  const Form = observer(() => {
    shown.choice = useTranscriptionChoice()
    return null
  })
  render(
    <StoresProvider value={{ pluginStore, settingStore } as never}>
      <Form />
    </StoresProvider>,
  )
  return { shown, settingStore }
}

test('a new language leaves the remembered model alone while models are being loaded', async () => {
  // This promise never settles, so the shown `modelId` stays empty throughout the test.
  plugins.answers['plugin.exec'] = () => new Promise(() => {})
  const remembered = { serviceId: 'Whisper', modelId: 'large', language: 'auto' }
  const { shown, settingStore } = await openForm(remembered)
  shown.choice?.change({ language: 'ja' })
  // Storing the whole shown choice would replace 'large' with an empty id.
  expect(settingStore.updateSetting.mock.calls).toEqual([
    ['agentTranscriptCached', { ...remembered, language: 'ja' }],
  ])
})

test.each([
  [undefined, 'large'],
  [{ modelId: 'builtin' }, 'builtin'],
])('with %j remembered the model is "%s"', async (remembered, modelId) => {
  const status = 'downloaded'
  // With nothing remembered, "largest" drops out as not downloaded, the built-in model ranks
  // behind the others, and size 9 beats 5. A remembered usable model is found by its id before any
  // ranking, so 'builtin' wins in the second case.
  const models = [
    { id: 'builtin', name: 'A', status, isBuiltin: true },
    { id: 'small', name: 'B', status, size: 5 },
    { id: 'large', name: 'C', status, size: 9 },
    { id: 'largest', name: 'D', status: 'not-downloaded', size: 99 },
  ]
  plugins.answers['plugin.exec'] = () => ({ success: true, data: { models } })
  const { shown } = await openForm(remembered)
  // The models arrive after the first render, so the check is repeated until they do.
  await vi.waitFor(() => expect(shown.choice?.modelId).toBe(modelId))
})
