// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { fakeHost } from '../dev/fake-host'
import { session } from '../library/session'
import { SpeechStore } from './speech-store'
import { restoreAndKeepDraft } from './stored-draft'

/**
 * A second call gets a new store and a new fake host, so whatever it shows of the first call's
 * work has to come from the stored draft.
 */
function openSpeechPage() {
  const services = {
    pluginStore: { mainConfig: new Map(), onlinePluginList: [], isDisabled: () => false },
    settingStore: { settings: {} },
    workspaceStore: {},
    dataStore: {},
  }
  const { host } = fakeHost({ 'file.readTTSVoiceAssetsManifest': () => [] })
  const speech = new SpeechStore(host, services as unknown as ConstructorParameters<typeof SpeechStore>[1])
  restoreAndKeepDraft(speech)
  return speech
}

test('paragraphs keep their speakers, also one who was added and has not spoken yet', async () => {
  const speech = openSpeechPage()
  speech.switchMode(true)
  speech.dubbing.rebuild('One\nTwo\nThree')
  speech.speakers.add()
  speech.dubbing.assign(speech.dubbing.paragraphs[0]?.id ?? '', 'speaker3')
  // Awaited before the second page opens, since that page reads the draft while it is being set
  // up.
  await session.flush()

  const { dubbing } = openSpeechPage()
  // The first paragraph was assigned by hand. The third has no assignment and reaches speaker3 by
  // its position, which works only if the list of speakers came back together with the paragraphs.
  expect(dubbing.paragraphs.map((paragraph, at) => dubbing.speakerOf(paragraph, at))).toEqual([
    'speaker3',
    'speaker2',
    'speaker3',
  ])
})
