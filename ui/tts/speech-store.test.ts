// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { type Answers, fakeHost } from '../dev/fake-host'
import { SpeechStore } from './speech-store'

/**
 * Builds a store on a fake host and collects its requests and tasks. The services have just the
 * members used here, and the cast hides the rest from the type checker, so store code that starts
 * to read another member finds it undefined.
 */
function openSpeech(voices: object[], answers: Answers = {}, documents: object[] = []) {
  const mainConfig = new Map(
    [
      { pluginId: 'System', version: '1', category: 'tts', voices },
      { pluginId: 'Mute', version: '1', category: 'tts' },
    ].map((manifest) => [manifest.pluginId, manifest]),
  )
  // Mute lists no voices, so the settings of `speaker2` stay incomplete.
  const speakers = { speaker1: { pluginId: 'System' }, speaker2: { pluginId: 'Mute' } }
  const tasks: object[] = []
  // The pending task makes its name count as taken at the next `generate`, before any recording
  // exists.
  const createTTSTask = (config: { fileName: string }) =>
    tasks.push({ taskType: 'tts', status: 'pending', fileData: { name: config.fileName }, config })
  const services = {
    pluginStore: {
      mainConfig,
      onlinePluginList: [],
      isDisabled: () => false,
      createTTSTask,
      getAllFileTaskStates: () => tasks,
    },
    settingStore: { settings: { TTSCached: { speakers } }, updateSetting: () => {} },
    workspaceStore: {},
    dataStore: { originFileData: documents },
  }
  const { host, requests } = fakeHost(answers)
  const speech = new SpeechStore(host, services as unknown as ConstructorParameters<typeof SpeechStore>[1])
  return { speech, requests, tasks }
}

test('of several speakers, the reason for not generating names the one that it concerns', () => {
  const { speech } = openSpeech([{ value: 'ann', label: 'Ann' }])
  speech.switchMode(true)
  // Without blank lines each line is a paragraph, and the second goes to `speaker2`, who has no
  // voice. With one line left, only `speaker1` reads, and the incomplete speaker no longer
  // matters.
  speech.dubbing.rebuild('One\nTwo')
  expect(speech.problem).toBe('Role 2: Choose a speech plugin and a voice first')
  speech.dubbing.rebuild('One')
  expect(speech.problem).toBe('')
})

test.each([
  ['en-US', 'Hello.'],
  ['th-TH', 'นี่คือเสียงที่ใช้อ่านข้อความ'],
  ['', 'Hello.'],
])('a voice of "%s" is tried with a sentence that it can read', (locale, said) => {
  const voice = { value: 'voice', label: 'Voice', locale }
  // The request stays unanswered, since only its arguments are examined.
  const { speech, requests } = openSpeech([voice], { 'plugin.exec': () => new Promise(() => {}) })
  speech.speakers.togglePreview('speaker1', voice, 'Hello.')
  const [, , , options] = requests.find(([name]) => name === 'plugin.exec') ?? []
  expect(options).toMatchObject({ text: said })
})

test.each([
  ['cleared', (speech: SpeechStore) => speech.clearText()],
  ['deleted in the editor', (speech: SpeechStore) => speech.document.replace('')],
])('a new text is not called after the file of one that was %s', async (_, remove) => {
  const { speech } = openSpeech([])
  await speech.importLocalFile(new File(['Ishmael'], 'Whales.txt'))
  expect(speech.outputName).toBe('Whales')
  // `clearText` resets the name itself, while a deletion in the editor relies on the store's
  // reaction to an empty text.
  remove(speech)
  expect(speech.outputName).toBe('')
})

test('each recording gets a name of its own in its folder', () => {
  const documents = [
    { name: 'Whales', classify: 'pdf' },
    { name: 'whales (2)', classify: 'media', folderId: '' },
    { name: 'Whales (3)', classify: 'media', folderId: 'other' },
  ]
  // The PDF doesn't block "Whales", as only media count. The second press finds that name pending
  // and "whales (2)" recorded, whatever the case, so it gets (3), which is used only in another
  // folder. The third gets (4).
  const { speech, tasks } = openSpeech([{ value: 'ann', label: 'Ann' }], {}, documents)
  speech.document.replace('Whales')
  for (let press = 0; press < 3; press++) speech.generate()
  expect(tasks).toMatchObject(
    ['Whales', 'Whales (3)', 'Whales (4)'].map((fileName) => ({ config: { fileName } })),
  )
})

test('paragraphs that are added or changed while dubbing is off leave the speakers of the others alone', () => {
  const { speech } = openSpeech([])
  speech.switchMode(true)
  // Blank lines separate the paragraphs here, so "Two\nlines" stays whole. "Yes." occurs twice and
  // gets different speakers below, so the text alone can't tell whose paragraph it is.
  speech.dubbing.rebuild('Two\nlines\n\nYes.\n\nThree\n\nFour\n\nYes.')
  const speakers = ['speaker2', 'speaker2', 'speaker1', 'speaker1', 'speaker1'] as const
  for (const [place, { id }] of speech.dubbing.paragraphs.entries())
    speech.dubbing.assign(id, speakers[place])
  speech.switchMode(false)
  // The edits make the text differ from the joined one, which forces a rebuild when dubbing is
  // switched on again.
  speech.document.replace(
    speech.document.text.toString().replace('Three', 'New\n\nThree').replace('Four', '4'),
  )
  speech.switchMode(true)
  // "New" was inserted and has no speaker to inherit, whereas "4" stands in the place of "Four"
  // and keeps its speaker.
  expect(speech.dubbing.paragraphs.map(({ text, speakerKey }) => [text, speakerKey])).toEqual([
    ['Two\nlines', 'speaker2'],
    ['Yes.', 'speaker2'],
    ['New', undefined],
    ['Three', 'speaker1'],
    ['4', 'speaker1'],
    ['Yes.', 'speaker1'],
  ])
})
