import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { OpenRecord } from '../../../../bridge/records'
import { getAppPaths } from '../../../host'
import { createService } from '../../../plugins'
import { scriptedPlugin } from '../../../plugins/requests/testing/scripted-plugin'
import { resolveServiceRuntime } from '../../services/services'
import { libraryForEachTest, type ToolLibrary } from '../testing/tool-library'
import { classifyCall } from './call-kinds'
import { sanitizeYtdlpToolResult } from './video-info'

const pluginId = 'Ytdlp' // The download tools always use this plugin, and the others accept any.
const url = 'https://site.test/film'
const { operations, pluginDir } = scriptedPlugin(pluginId)
let library: ToolLibrary
libraryForEachTest((created) => {
  library = created
  library.typedAddresses.push(url)
  library.add('/pdf/p/p.pdf', '', { name: 'Paper' })
})

const call = (tool: string, input: object = {}) => library.call(`plugin.${tool}`, { pluginId, ...input })

function script(name: string, operation: (options: OpenRecord) => unknown) {
  const spy = vi.fn(operation)
  Reflect.set(operations, name, spy)
  return spy
}

function write(...parts: unknown[]): string {
  const path = join(...parts.map(String))
  writeFileSync(path, 'Made')
  return path
}

function declare(name: string, content: unknown) {
  writeFileSync(join(pluginDir, name), JSON.stringify(content))
  onTestFinished(() => rmSync(join(pluginDir, name)))
}

describe('calling', () => {
  test('the first capability file with a valid operation counts, and its defaults lie under the input', async () => {
    expect(await call('capability')).toMatchObject({ success: false, pluginId })
    declare('agent.capability.json', { operations: [{ id: 'no function' }] })
    const tools = [{ name: 'Greet', method: 'hello', options: { who: 'all', loud: true } }]
    declare('capability.json', { version: 2, capability: { tools, skill: { name: 'greeter' } } })
    expect(await call('capability')).toMatchObject({
      profile: { version: '2', skill: { name: 'greeter' }, operations: [{ id: 'Greet', funcName: 'hello' }] },
    })
    script('hello', ({ who, loud }) => ({ who, loud }))
    const reply = await call('operation_exec', {
      operationId: 'greet',
      input: { who: 'you' },
      needAgent: false,
    })
    expect(reply).toEqual({
      success: true,
      pluginId,
      operationId: 'Greet',
      funcName: 'hello',
      result: { who: 'you', loud: true },
      skippedAutoImport: false,
      autoImported: null,
      workspaceFile: null,
      workspaceAssociation: null,
    })
  })

  test.each([
    ['exec', { funcName: 'constructor' }, 'Plugin method not found: constructor'],
    ['exec', { funcName: ' ' }, 'pluginId and funcName are required'],
    ['exec', { funcName: 'synthesize' }, 'out of voice'],
    ['exec', { funcName: 'silent' }, 'Failed to execute plugin function'],
    ['tts', { text: 'a' }, 'synthesize: out of voice | generate: https://***@site.test refused'],
    ['transcript', {}, 'Plugin Ytdlp does not expose methods: transcript, transcribe'],
    ['transcript', { inputFile: 'none.mp3' }, 'inputFile not found: none.mp3'],
    ['pdf_parse', { inputFiles: ['none.pdf'] }, 'inputFiles not found'],
    ['operation_exec', { operationId: 'a' }, 'Plugin capability file not found'],
  ])('%s %j fails, and lists nothing', async (tool, input, message) => {
    script('synthesize', () => ({
      success: false,
      error: 'out of voice',
      path: library.write('old.mp3', ''),
    }))
    script('generate', () => Promise.reject(new Error('https://me:password@site.test refused')))
    script('silent', () => Promise.reject(new Error('')))
    expect(await call(tool, input)).toEqual({ success: false, error: { message } })
    expect(library.records).toHaveLength(1)
  })

  test('the model sees no secret of a reply', async () => {
    script('describe', () => ({ apiKey: 'sk-4711', proxy: new URL('http://me:password@proxy.test') }))
    const { result } = await call('exec', { funcName: 'describe' })
    expect(result).toEqual({ apiKey: '***', proxy: 'http://***@proxy.test/' })
  })

  test.each([
    ['pdf_translate', {}, 'translatePdf'],
    ['transcript', {}, 'transcript'],
    ['exec', { funcName: 'run' }, 'run'],
    ['exec', { funcName: 'downloadVideo', options: { url } }, 'downloadVideo'],
    ['ytdlp_download_video', { url }, 'downloadVideo'],
    ['ytdlp_download_subtitles', { url }, 'downloadSubtitle'],
  ])('%s %j ends with its turn, and nothing is tried instead', async (tool, input, name) => {
    const jobs = new Map<unknown, (error: Error) => void>()
    const spy = script(name, ({ signalId }) => new Promise((_, reject) => jobs.set(signalId, reject)))
    const others = ['translate', 'transcribe'].map((other) => script(other, () => 'done'))
    operations.cancelRequest = (id) => jobs.get(id)?.(new Error('Cancelled')) ?? false
    const reply = call(tool, input)
    await expect.poll(() => spy.mock.calls.length).toBe(1)
    library.turn.abort()
    expect(await reply).toMatchObject({ success: false })
    for (const other of others) expect(other).not.toHaveBeenCalled()
  })

  test("a `uuid` that belongs to a job of the user doesn't let the model cancel it", async () => {
    const cancelled: unknown[] = []
    let end = () => {}
    operations.cancelProcess = (id) => {
      cancelled.push(id)
      end()
    }
    const download = script(
      'downloadVideo',
      () =>
        new Promise((_, reject) => {
          end = () => reject(new Error('Cancelled'))
        }),
    )
    await call('ytdlp_cancel', { uuid: 'mine' })
    const reply = call('ytdlp_download_video', { url, uuid: 'mine' })
    await expect.poll(() => download.mock.calls.length).toBe(1)
    await call('ytdlp_cancel', { uuid: 'mine' })
    expect((await reply).error.message).toBe('Cancelled')
    expect(cancelled).toEqual([download.mock.calls[0]?.[0].signalId])
    expect(cancelled).not.toContain('mine')
  })

  test('a job that the plugin gets to know only after Stop ends too', async () => {
    let end = () => {}
    script('run', async () => {
      library.turn.abort()
      await wait(50)
      return new Promise((_, reject) => {
        end = () => reject(new Error('Cancelled'))
      })
    })
    operations.cancelProcess = () => end()
    expect((await call('exec', { funcName: 'run' })).error.message).toBe('Cancelled')
  })

  test.each(['cancelAllProcesses', 'cancelAllRequests', 'cancelProcess', 'stopService'])(
    "the agent can't end the user's jobs with %s",
    async (funcName) => {
      const spy = script(funcName, () => true)
      expect((await call('exec', { funcName })).error.message).toMatch(/could end a job of the user/)
      expect(spy).not.toHaveBeenCalled()
    },
  )

  test('plugins are listed by query and category', async () => {
    expect(await call('list', { query: 'YTD' })).toMatchObject({ total: 1, items: [{ pluginId }] })
    expect(await call('list', { query: 'no such' })).toMatchObject({ total: 0 })
    expect(await call('list', { category: 'no such' })).toMatchObject({ total: 0 })
  })

  test('a model is found by its label, and installed by its value where the plugin takes only that', async () => {
    script('checkModelExists', () => ({
      models: ['text', { value: 'base', label: 'Base', path: '/models/base' }],
    }))
    const pull = script('pullModel', (model) =>
      typeof model === 'string' ? 'done' : Promise.reject(new Error('name')),
    )
    expect(await call('model_list')).toMatchObject({ method: 'checkModelExists', total: 1 })
    expect(await call('model_install', { modelName: 'BASE', uuid: 'u' })).toMatchObject({
      result: 'done',
      uuid: 'u',
    })
    expect(pull.mock.calls).toMatchObject([[{ modelId: 'base', modelName: 'Base', uuid: 'u' }], ['base']])
    expect((await call('model_install', { modelId: 'large' })).error.message).toBe('model not found: large')
  })
})

describe('outputs', () => {
  test('no spoken text replaces another, also when they are spoken at once', async () => {
    script('synthesize', ({ outputPath }) => write(outputPath))
    await Promise.all([call('tts', { text: 'a' }), call('exec', { funcName: 'synthesize' })])
    await call('tts', { text: 'c' })
    await call('tts', { text: 'd', format: 'ogg-24khz-opus' })
    expect(library.records.map(({ path }) => path).sort()).toEqual([
      ...['/pdf/p/p.pdf', '/tts-output-1.mp3', '/tts-output-2.mp3', '/tts-output.mp3', '/tts-output.webm'],
    ])
  })

  test('each conversion gets a folder of its own, and a failed one leaves none', async () => {
    const convert = script('convert', ({ outputDir }) => ({ path: write(outputDir, 'full.md') }))
    await call('pdf_parse', { filePath: '/pdf/p/p.pdf' })
    await call('exec', { funcName: 'convert', options: { inputFiles: ['/pdf/p/p.pdf'] } })
    await call('pdf_parse', { inputFiles: ['none.pdf', 'pdf/p/p.pdf'], outputDir: 'pdf/p' })
    for (const [options] of convert.mock.calls)
      expect(options.inputFiles).toEqual([join(library.path, 'pdf/p/p.pdf')])
    expect(library.records.slice(0, 3)).toMatchObject(
      [expect.stringMatching(/^\/md\//), '/Paper-parsed-1/full.md', '/Paper-parsed/full.md'].map((path) => ({
        name: 'Paper',
        path,
      })),
    )
    expect(readdirSync(join(library.path, 'pdf/p')).sort()).toEqual(['Paper-parsed', 'p.pdf'])
    convert.mockRejectedValue(new Error('damaged'))
    await call('pdf_parse', { filePath: '/pdf/p/p.pdf', outputDir: 'new' })
    expect(existsSync(join(library.path, 'new'))).toBe(false)
  })

  test('a translation is named after its document', async () => {
    script('translate', ({ outputPath }) => void write(outputPath))
    const { workspaceFile } = await call('pdf_translate', { filePath: '/pdf/p/p.pdf' })
    expect(workspaceFile.file).toMatchObject({ name: 'Paper-translated', path: '/Paper-translated.pdf' })
  })

  test("a transcript is stored beside its recording, and the plugin's own files replace no list", async () => {
    library.add('/file.mp3')
    const translates = write(library.path, 'file.mp3.translates.json')
    const transcription = [{ start: 0, end: 1, text: 'Hello' }]
    script('transcribe', ({ outputDir }) => ({
      result: { transcription },
      generatedFiles: [write(outputDir, 'file.json'), write(outputDir, 'file.raw.json')],
    }))
    const reply = await call('transcript', { inputFile: '/file.mp3', options: { outputDir: '.' } })
    const sidecarPaths = ['', '.raw'].map((part) => join(library.path, `file.mp3.transcriptInfo${part}.json`))
    expect(reply).toMatchObject({
      workspaceAssociation: { fileId: 'file', filePath: '/file.mp3', sidecarPaths },
    })
    expect((await library.call('media.read_transcript', { fileId: 'file' })).text).toContain('Hello')
    // The old translations belonged to other cues.
    expect(JSON.parse(readFileSync(translates, 'utf8'))).toEqual([])
    expect(library.pushes).toMatchObject([
      { type: 'agent:transcript-stored', data: { fileId: 'file', transcriptInfo: transcription } },
    ])

    script('transcribe', () => ({ result: { transcription: [{ start: 0, end: 1, text: 'Bye' }] } }))
    await call('transcript', { inputFile: '/file.mp3', options: { outputDir: '.' } })
    expect(library.pushes.at(-1), 'the window can bring the first one back').toMatchObject({
      data: { replaced: { transcriptInfo: transcription, translates: [] } },
    })
    const kept = readdirSync(join(library.path, '.replaced'), { recursive: true, encoding: 'utf8' })
    const earlier = kept.findLast((path) => path.endsWith('file.mp3.transcriptInfo.json')) ?? ''
    expect(library.read(`.replaced/${earlier}`), 'and after a restart it is still there').toContain('Hello')
    expect(kept.some((path) => path.endsWith('translates.json'))).toBe(true)
  })

  test('a transcript that takes the place of a link brings no private file into the library', async () => {
    library.add('/file.mp3')
    const link = join(library.path, 'file.mp3.transcriptInfo.json')
    symlinkSync(write(library.root, 'private.txt'), link)
    script('transcribe', () => ({ result: { transcription: [{ start: 0, end: 1, text: 'Hello' }] } }))
    await call('transcript', { inputFile: '/file.mp3' })
    expect(readFileSync(link, 'utf8')).toContain('Hello')
    expect(existsSync(join(library.path, '.replaced'))).toBe(false)
  })

  test.each([
    ['ytdlp_download_video', (options: object) => options],
    ['exec', (options: object) => ({ funcName: 'downloadVideo', options })],
  ])('%s makes a document of a download, unless the user has named a folder', async (tool, toInput) => {
    const download = script('downloadVideo', ({ destination }) => ({
      path: write(destination, 'Film.mp4'),
      thumbnail: write(destination, 'Film.JPG'),
    }))
    const { autoImported, result } = await call(tool, toInput({ url }))
    const destination = join(getAppPaths().temp.path, 'ytdlp/chat-1')
    expect(download.mock.calls).toMatchObject([[{ uuid: 'chat-1', destination }]])
    expect([autoImported.file.name, basename(autoImported.coverUrl)]).toEqual(['Film', 'cover.jpg'])
    expect(await library.call('doc.store', { sourcePath: result.path, saveTo: 'folder' })).toMatchObject({
      success: true,
    })

    const outputDir = join(library.root, 'Videos')
    library.typedPaths.push(outputDir)
    expect(await call(tool, toInput({ url, outputDir }))).toMatchObject({
      skippedAutoImport: true,
      autoImported: null,
    })
    expect([readdirSync(outputDir).length, library.records.length]).toEqual([2, 2])
  })

  test('a plugin replaces no file in a folder of the user, also none that it names itself', async () => {
    const folder = join(library.root, 'Papers')
    mkdirSync(folder)
    library.typedPaths.push(folder)
    const files = ['thesis.docx', 'paper-mono.pdf', 'p-de-dual.pdf'].map((name) => write(folder, name))
    const speech = script('synthesize', ({ outputPath }) => write(outputPath))
    const translation = script('translate', ({ outputPath }) => write(outputPath))
    await call('tts', { text: 'a', outputPath: files[0] })
    await call('exec', { funcName: 'synthesize', options: { outputPath: join(folder, 'new.mp3') } })
    for (const outputPath of [join(folder, 'paper.pdf'), folder, folder])
      await call('pdf_translate', { filePath: '/pdf/p/p.pdf', outputPath })
    const outputs = [...speech.mock.calls, ...translation.mock.calls].map(([{ outputPath }]) => outputPath)
    expect(outputs).toEqual(
      ['thesis-1.docx', 'new.mp3', 'paper-1.pdf', 'Paper-translated.pdf', 'Paper-translated-1.pdf'].map(
        (name) => join(folder, name),
      ),
    )

    library.typedPaths.splice(0, 1, files[0] ?? '')
    const { error } = await call('tts', { text: 'a', outputPath: files[0] })
    expect(error.message, 'a typed file opens no other place').toMatch('Path escapes')

    const chapter = join(folder, 'Chapter.mp3')
    library.typedPaths.push(chapter)
    for (const name of ['Chapter 2.mp3', 'Chapter-1.mp3']) write(folder, name)
    const { outputPath } = await call('tts', { text: 'a', outputPath: chapter })
    expect(outputPath, 'other chapters beside a free name are no reason to refuse it').toBe(chapter)
  })

  test('a plugin replaces no document and no wiki in the library by a name that it derives or chooses', async () => {
    library.add('/tale-mono.pdf', 'Mine')
    const translation = library.write('pdf/p/p-de-mono.pdf', 'Mine')
    const wiki = library.write('wiki-data/algebra.json', 'Mine')
    script('translate', ({ outputPath }) => {
      write(String(outputPath).replace('.pdf', '-mono.pdf'))
      return write(outputPath)
    })
    for (const outputPath of ['tale.pdf', 'pdf/p/p-de.pdf'])
      expect(await call('pdf_translate', { filePath: '/pdf/p/p.pdf', outputPath })).toMatchObject({
        success: true,
      })
    script('transcript', ({ outputDir }) => write(outputDir, 'algebra.json'))
    await call('transcript', { options: { outputDir: 'wiki-data' } })
    const files = [join(library.path, 'tale-mono.pdf'), translation, wiki]
    expect(files.map((path) => readFileSync(path, 'utf8'))).toEqual(Array(3).fill('Mine'))
  })

  test('the window learns that a download has failed', async () => {
    script('downloadVideo', () => Promise.reject(new Error('The site refused')))
    await call('ytdlp_download_video', { url, uuid: 'own' })
    const error = expect.objectContaining({ message: expect.stringContaining('The site refused') })
    expect(library.pushes).toContainEqual({ type: 'ytdlp:ended', data: { signalId: 'own', error } })
  })

  test('downloaded subtitles can be imported, but no other file of the temporary folder', async () => {
    script('downloadSubtitle', ({ outputPath }) => ({ success: true, path: write(outputPath, 'film.vtt') }))
    const { result, outputDir } = await call('ytdlp_download_subtitles', { url, outputDir: 'clips' })
    expect(outputDir).toBe(join(getAppPaths().temp.path, 'clips'))
    const canImport = async (sourcePath: string) => (await library.call('doc.import', { sourcePath })).success
    expect([await canImport(result.path), await canImport(write(outputDir, 'other.txt'))]).toEqual([
      true,
      false,
    ])
  })
})

test.each([
  ['ytdlp_info', { url: `${url}?q=diary` }],
  ['ytdlp_info', { url: 'https://diary@site.test/film' }],
  ['ytdlp_download_video', { url, thumbnail: 'http://127.0.0.1/diary.png' }],
  ['exec', { funcName: 'analyze', options: { url: [url, 'https://diary.test'] } }],
  ['exec', { funcName: 'analyze', options: { url, more: { args: ['--proxy=http://diary.test'] } } }],
  ['exec', { funcName: 'analyze', options: { url, picture: 'https:/diary.test/a.png' } }],
  ['operation_exec', { operationId: 'a', input: { baseUrl: 'diary.test/v1' } }],
  ['model_install', { model: { id: 'a' }, options: { endpoint: 'https://diary.test' } }],
  ['transcript', { options: { prompt: 'See https://diary.test', server: 'diary.test' } }],
])('%s %j opens no address that the user has not written', async (tool, input) => {
  declare('capability.json', { operations: [{ id: 'a', funcName: 'analyze' }] })
  const spies = ['analyze', 'downloadVideo', 'downloadModel', 'transcript'].map((name) =>
    script(name, () => ({})),
  )
  expect((await call(tool, input)).error.message).toMatch(
    /^The user has not written this address in the chat/,
  )
  expect(spies.flatMap(({ mock }) => mock.calls)).toEqual([])
})

test('no tool uses a service from a backup before the user has chosen it', async () => {
  const service = {
    name: 'Theirs',
    sdkBaseURL: 'http://127.0.0.1:9',
    needApiKey: false,
    models: [{ id: 'm' }],
  }
  await createService({ ...service, isRestored: true })
  const translate = script('translate', () => 'done')
  const translation = { filePath: '/pdf/p/p.pdf', options: { more: [{ provider: ' theirs ' }] } }
  expect((await call('pdf_translate', translation)).error.message).toContain('has not chosen')
  expect(translate).not.toHaveBeenCalled()

  await resolveServiceRuntime('theirs') // As for a question or a translation of the user.
  expect(await call('pdf_translate', translation)).toMatchObject({ success: true })
})

test.each([
  ['tts', { text: 'a', outputPath: 'new/a.mp3', options: { refAudio: '/etc/passwd' } }],
  ['tts', { text: 'a', outputPath: 'new/a.mp3', options: { outputPath: 'file.json' } }],
  ['transcript', { inputFile: '/etc/passwd' }],
  ['pdf_parse', { inputFiles: ['/pdf/p/p.pdf', '/etc/passwd'] }],
  ['pdf_parse', { filePath: '/pdf/p/p.pdf', outputDir: '../new' }],
  ['pdf_translate', { filePath: '/pdf/p/p.pdf', outputPath: '/pdf/p/p.pdf' }],
  ['model_install', { model: { id: 'a', dir: '../new' } }],
  ['exec', { funcName: 'convert', options: { outputDir: 'new', more: { file: '../secret' } } }],
  ['exec', { funcName: 'analyze', options: { url: 'file:///etc/passwd' } }],
  ['exec', { funcName: 'downloadVideo', options: { url, destination: '../new' } }],
  ['operation_exec', { operationId: 'a', input: { outputPath: 'pdf/p/annotations.json' } }],
  ['ytdlp_info', { url: 'file:///etc/passwd' }],
  ['ytdlp_download_video', { url, outputDir: '../SivuData' }],
  ['ytdlp_download_video', { url, outputDir: '/var/tmp/new' }],
  ['ytdlp_download_video', { url, filename: '../a' }],
  ['ytdlp_download_video', { url, uuid: '..' }],
  ['ytdlp_download_video', { url, thumbnail: '/etc/passwd' }],
  ['ytdlp_download_subtitles', { url, outputDir: '../SivuData' }],
])('%s %j is refused before a folder is made or the plugin is called', async (tool, input) => {
  declare('capability.json', { operations: [{ id: 'a', funcName: 'synthesize' }] })
  const names = 'synthesize transcript convert translate downloadModel analyze downloadVideo downloadSubtitle'
  const spies = names.split(' ').map((name) => script(name, () => ({})))
  const before = readdirSync(library.root, { recursive: true })
  expect((await call(tool, input)).error.message).toMatch(/^Path escapes workspace boundary: /)
  expect(spies.flatMap(({ mock }) => mock.calls)).toEqual([])
  expect(readdirSync(library.root, { recursive: true })).toEqual(before)
})

test.each([
  [{ pluginId: 'DeepText', funcName: 'translate' }, []],
  [{ pluginId: 'PDF2ZH', funcName: 'translate' }, ['pdfTranslation']],
  [{ pluginId: 'DeepText', funcName: 'translate', operationId: 'doc.translate' }, ['pdfTranslation']],
  [{ pluginId: 'A', funcName: 'speechToText' }, ['transcript']],
  [{ pluginId: 'A', funcName: 'run', operationId: 'TTS.run' }, ['speech']],
  [{ pluginId: 'A', funcName: 'downloadVideo' }, []],
  [{ pluginId: 'Ytdlp', funcName: 'downloadSubtitles' }, ['download']],
  [{ pluginId: 'Ytdlp', funcName: 'downloadVideo', operationId: 'other' }, []],
])('the call %j is of the kinds %j', (names, kinds) => {
  expect(Object.entries(classifyCall(names)).flatMap(([kind, applies]) => (applies ? kind : []))).toEqual(
    kinds,
  )
})

test("a video's information is cut to a fixed size", () => {
  const formats = ['vtt', 'vtt', 'srt', 'ttml', 'json3'].map((ext) => ({ ext, name: 'English', url }))
  const subtitles = Object.fromEntries(Array.from({ length: 60 }, (_, index) => [`l${index}`, formats]))
  const info = {
    description: 'a'.repeat(1500),
    subtitles,
    formats,
    chapters: Array(13).fill({ title: ' A\n b' }),
  }
  const cut = sanitizeYtdlpToolResult('Ytdlp', 'video.info', info)
  expect(cut).not.toHaveProperty('formats')
  expect(cut).toMatchObject({
    description: `${'a'.repeat(1200)}...`,
    subtitles: {
      languageCount: 60,
      truncated: true,
      languages: Array(20).fill({ formats: ['vtt', 'srt', 'ttml'] }),
    },
    chapters: { count: 13, truncated: true, items: Array(12).fill({ title: 'A b' }) },
  })
})
