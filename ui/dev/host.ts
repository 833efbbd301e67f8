// Runs before the window's own scripts; see `plugin.js`. `?language=zh&theme=dark` chooses the settings, and changes last
// until the next load. `?documents=10000&folders=300` fills the library.
import presets from '../../resources/AIPlugins/agent.json'
import type { SettingsRecord, ThemeSource } from '../common/types'
import { FakeChats } from './fake-chats'
import { fakeHost } from './fake-host'
import { FakeLibrary } from './fake-library'
import { FakePlugins, installed, listed } from './fake-plugins'
import { FakeServices } from './fake-services'
import { answerWithSample } from './sample-answer'
import { fill } from './sample-library'
import { addSampleWiki } from './sample-wiki'

// Puts a host kept in memory on `globalThis`, but only where no `SIVU` exists yet, so a real host
// is left alone. The address supplies settings and amounts, the sample library and wiki are filled
// first, and then the answers of the fakes are merged into one table keyed by call name. Changed
// settings live in this closure, and messages to the page go out through the same `fake`.
if (!globalThis.SIVU) {
  const query = new URLSearchParams(location.search)
  let settings: SettingsRecord = {
    language: query.get('language') ?? 'en',
    themeSource: (query.get('theme') ?? 'system') as ThemeSource,
  }
  const change = (changes: SettingsRecord) => {
    // Builds a new object each time, so one handed out earlier keeps its old values.
    settings = { ...settings, ...changes }
    return settings
  }

  const library = new FakeLibrary('Research', 'Reading')
  // A missing amount is `Number(null)`, which is 0, so no documents or folders are made by
  // default. The wiki's exercises fall back to 6 instead.
  fill(library, 'Research', Number(query.get('documents')), Number(query.get('folders')))
  addSampleWiki(library, 'Research', Number(query.get('questions') ?? 6))

  // The chat callback names `fake` inside its own initialiser, which works as long as nothing is
  // pushed before `fakeHost` has returned. The type is written out because it could not be
  // inferred from itself. Keys further down replace equal ones from the spreads.
  const fake: ReturnType<typeof fakeHost> = fakeHost({
    ...library.answers,
    ...new FakeChats(library, answerWithSample).answers((stream, message) => fake.push(stream, message)),
    ...sampleServices().answers,
    ...samplePlugins().answers,
    'setting.getSetting': (key) => (key ? settings[key] : settings),
    'setting.changeSetting'(key, value) {
      // Must come before the push, which sends the new `settings`.
      change({ [key]: value })
      fake.push('renderer-message', { type: 'setting:change', data: settings })
      return settings
    },
    'setting.changeLanguage': (language) => void change({ language }),
    'setting.changeTray': (tray) => void change({ tray }),
    'setting.hasTray': () => true,
    'setting.changeTheme'(themeSource) {
      change({ themeSource })
      return themeSource === 'dark'
    },
    'plugin.getAgentInfo': () => presets,
    'plugin.setAgentConfig': (changed) => changed,
    'setting.testProxy': () => 123,
    'setting.refreshProxy': () => null,
    'get-arxiv-url': () => '',
    'app.getCurrentVersion': () => '1.0.1',
    'app.checkForUpdates': () => ({}),
    'silent-check-for-updates': () => false,
    'app.startServer': () => '',
    openDialog: () => ({ path: '/home/reader', name: 'reader', extension: '' }),
    'app.exportLogs': (path) => path,
  })
  globalThis.SIVU = fake.host
  globalThis.hostChannel = fake.hostChannel
}

function samplePlugins() {
  const plugins = new FakePlugins()
  const parser = {
    title: 'PDF to Markdown',
    category: 'pdfParse',
    description: 'Turns papers and scans into text.',
  }
  plugins.installed = [installed('Parser', parser)]
  // The parser is in both lists under one name; the voices are listed but not installed.
  plugins.list = [listed('Parser', { ...parser, version: '1.0.11' }), listed('Voices', { category: 'tts' })]
  return plugins
}

function sampleServices() {
  const models = [{ id: 'large' }, { id: 'small' }, { id: 'embed-2', type: 'embedding' as const }]
  const known = { apiKey: 'key', sdkBaseURL: 'https://service.example/v1', models }
  const services = new FakeServices(
    { id: 'ollama', name: 'Ollama', needApiKey: false, models: [{ id: 'local' }] },
    { ...known, id: 'anthropic', name: 'Anthropic' },
    { ...known, id: 'openrouter', name: 'OpenRouter', apiKey: '' },
    { ...known, id: 'vi_gateway', name: 'University gateway', custom: true },
    { ...known, id: 'vi_cellar', name: 'Home server in the cellar, second floor test machine', custom: true },
  )
  // Marks one service as able to run agents and the others as not, by id.
  services.services = services.services.map((one) => ({ ...one, supportsAgent: one.id === 'anthropic' }))
  return services
}
