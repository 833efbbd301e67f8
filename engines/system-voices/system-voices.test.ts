/*
 * Tests the engine from the outside and its text functions directly. Most engine tests go through
 * `synthesize`, which starts an engine and returns the path of a sound file; the sound is then
 * measured or recognized again, so the speech programs must be installed. Voices such as
 * "flite-rms" and the lack of a Japanese one tie these tests to the Linux list. The tables at the
 * end need no sound, since they compare plain strings.
 */
import { readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { ownUserData } from '../../main/host/testing/own-user-data'
import { cutIntoPieces } from '../common/speech/text-pieces'
import { audioFacts, recognizeSpeech } from '../common/testing/listen'
import { engineLoader, scratchFolder } from '../common/testing/load-engine'
import manifest from './manifest'
import { splitByScript } from './script-runs'
import { toAscii, withoutSeparators, withPlainLetters } from './speakable-text'
import { listVoices, type Voice } from './voices'

ownUserData()
const startEngine = engineLoader('system-voices')
const SENTENCE = 'The library opens in the morning.'

const synthesize = async (options: object) => (await startEngine()).call<string>('synthesize', options)

describe('speaking', () => {
  // The null voice must count as no choice. The curly apostrophe and the double brackets must not
  // cost a word: `toAscii` turns the first into "'", and "books" has to be heard without its
  // brackets.
  test('a text alone is enough, and its words can be heard', async () => {
    const path = await synthesize({ text: 'People don’t come here to read [[books]].', voice: null })
    expect(await recognizeSpeech(path)).toBe("people don't come here to read books")
  })

  // The sample rate may be text or a number. In the last case the ending of the output path wins
  // over `fileFormat`, and the apostrophe in the name must survive the way to the programs.
  test.each([
    [
      { fileFormat: 'mp3', sampleRate: '24000' },
      { codec: 'mp3', sampleRate: 24000 },
    ],
    [
      { fileFormat: 'webm', sampleRate: 22050 },
      { codec: 'vorbis', sampleRate: 22050 },
    ],
    [
      { fileFormat: 'mp3', outputPath: "it's.wav" },
      { codec: 'pcm_s16le', sampleRate: 16000 },
    ],
  ])('%o gives %o', async (options, expected) => {
    // Without an `outputPath` this is false, and spreading false adds nothing. Nothing here
    // creates the folder "new", so the engine has to.
    const place = 'outputPath' in options && { outputPath: join(scratchFolder(), 'new', options.outputPath) }
    const path = await synthesize({ text: SENTENCE, ...options, ...place })
    expect(await audioFacts(path)).toMatchObject({ ...expected, channels: 1 })
  })

  test('double speed takes half the time', async () => {
    const seconds = async (speed: number) =>
      (await audioFacts(await synthesize({ text: SENTENCE, speed }))).seconds
    // A precision of 0.5 allows a difference below 10^-0.5 / 2, about 0.16, so ratios from roughly
    // 1.84 to 2.16 pass.
    expect((await seconds(1)) / (await seconds(2))).toBeCloseTo(2, 0.5)
  })

  test('a long text is spoken whole, with rising progress', async () => {
    const reports: number[] = []
    const onProgress = ({ message }: { message: number }) => reports.push(message)
    const [one, seventy] = await Promise.all(
      [{ text: SENTENCE }, { text: `${SENTENCE} `.repeat(70), onProgress }]
        .map(synthesize)
        .map(async (path) => audioFacts(await path)),
    )
    // The length per sentence may differ from the single one by about 16 percent, so a lost piece
    // of the text would show.
    expect(Number(seventy?.seconds) / Number(one?.seconds) / 70).toBeCloseTo(1, 0.5)
    // The exact list also proves that the reports arrive in order and that the last one is 100.
    expect(reports).toEqual([0, 41, 82, 99, 100])
  })

  test('every listed voice exists and makes sound', async () => {
    const engine = await startEngine()
    // The text "25" has no letters, so `splitByScript` leaves it to the chosen voice whatever its
    // language. Letters of a foreign script would go to another voice and hide a silent one.
    for (const { value: voice } of manifest.voices) {
      const { seconds } = await audioFacts(await engine.call('synthesize', { text: '25', voice }))
      expect(seconds, voice).toBeGreaterThan(0.4)
    }
  })

  // The default voice is English, and it would skip the Chinese part without an error. "Hi." alone
  // is far shorter than 3.5 seconds.
  test('Chinese in an English text is not left out', async () => {
    const { seconds } = await audioFacts(await synthesize({ text: 'Hi. 图书馆在清晨开门，人们来这里读书。' }))
    expect(seconds).toBeGreaterThan(3.5)
  })

  test('a preview is kept by voice, speed and text', async () => {
    const engine = await startEngine()
    const preview = (options: object) =>
      engine.call<string>('getPreviewAudio', { text: SENTENCE, ...options })
    const first = await preview({})
    const { ino } = statSync(first)
    // The defaults spelled out must lead to the same file. An equal inode shows that it was not
    // replaced by a new one.
    expect(statSync(await preview({ voice: 'flite-rms', speed: 1 })).ino).toBe(ino)
    const others = await Promise.all(
      [{ voice: 'flite-slt' }, { language: 'de-DE' }, { speed: 1.5 }, { text: 'Hello.' }].map(preview),
    )
    // The first preview and the four variants must have five different paths, so each option
    // changes where a preview is kept.
    expect(new Set([first, ...others]).size).toBe(5)
  })

  test('files without a given place are cleared after a day', async () => {
    const engine = await startEngine()
    const speak = () => engine.call<string>('synthesize', { text: 'Hi.' })
    const [old, recent] = [await speak(), await speak()]
    // Sets the modification time to 25 hours ago, just past the limit of a day. The clearing
    // happens during the next `synthesize`, so that call has to come between this line and the
    // check.
    utimesSync(old, 0, Date.now() / 1000 - 25 * 3600)
    await speak()
    expect([old, recent].map((path) => Boolean(statSync(path, { throwIfNoEntry: false })))).toEqual([
      false,
      true,
    ])
  })
})

describe('failures', () => {
  // In the Japanese case the kana make `splitByScript` treat the leading "図書館" as Japanese too. So
  // the Chinese voice isn't tried for it, and the message names Japanese.
  test.each([
    [{ text: ' … ' }, /nothing to speak/],
    [{ text: SENTENCE, voice: 'flite-nobody' }, /no voice "flite-nobody"/],
    [{ text: '図書館は朝に開きます。' }, /no voice for Japanese/],
    [{ text: SENTENCE, fileFormat: 'ogg' }, /can't be saved as "ogg"/],
    [{ text: SENTENCE, sampleRate: 'high' }, /invalid options \(sampleRate\)/],
  ])('%o', (options, message) => expect(synthesize(options)).rejects.toThrow(message))

  test('a missing program is named with the way to get it, in the interface language', async ({
    onTestFinished,
  }) => {
    const engine = await startEngine({ getLanguage: () => 'zh' })
    // With a folder without programs as the only search path, Flite can't be found. The variable
    // is restored even if the expectation fails, or later tests would find no programs either.
    vi.stubEnv('PATH', scratchFolder())
    onTestFinished(() => void vi.unstubAllEnvs())
    await expect(engine.call('synthesize', { text: SENTENCE })).rejects.toThrow(
      /未安装 Flite.*apt install flite/,
    )
  })

  // The operations name the job in different ways, and all must reach it. In the second case
  // `processId` has to win over the `uuid` of another job.
  test.each([
    ['cancelProcess', ['job']],
    ['cancelProcess', [{ processId: 'job', uuid: 'other' }]],
    ['cancelRequest', ['tts', 'job']],
    ['cancel', [{ uuid: 'job' }]],
    ['cancelAllProcesses', []],
  ])('%s %j through a newer instance ends the job, and the earlier result stays', async (operation, args) => {
    const [engine, newer] = [await startEngine(), await startEngine()]
    const outputPath = join(scratchFolder(), 'speech.wav')
    writeFileSync(outputPath, 'earlier')
    // The report of 0 is ignored, so the job is cancelled only after it has made some progress.
    const onProgress = ({ message }: { message: number }) => message > 0 && newer.call(operation, ...args)
    const options = { text: `${SENTENCE} `.repeat(200), signalId: 'job', outputPath, onProgress }
    await expect(engine.call('synthesize', options)).rejects.toThrow(/^Cancelled$/)
    // The earlier file must be untouched, so unfinished sound may not be written to the output
    // path. The job's folder must be gone too, and a second cancelling finds nothing to end.
    expect(readFileSync(outputPath, 'utf8')).toBe('earlier')
    expect(readdirSync(join(engine.dataFolder, 'jobs'))).toEqual([])
    expect(await newer.call('cancelProcess', 'job')).toBe(false)
  })
})

describe('cutting', () => {
  // Sentence ends come before commas: "One two. Three," would fit into 20, yet the cut is after
  // "two.". The dot in "3.50" ends nothing. Length counts UTF-16 units, so "𠀀" takes two and must
  // not be split: "abc" stays at three.
  test.each([
    ['One two. Three, four five.', 20, ['One two.', 'Three, four five.']],
    ['It costs 3.50 now, he said', 20, ['It costs 3.50 now,', 'he said']],
    ['你好。世界很大，真的。', 8, ['你好。', '世界很大，真的。']],
    ['abc𠀀def', 4, ['abc', '𠀀de', 'f']],
  ])('%s into pieces of %i', (text, length, pieces) => expect(cutIntoPieces(text, length)).toEqual(pieces))

  // Neutral characters before the first letter go with it, which is why the Chinese voice gets
  // "2024年" whole. Later ones stay with the run before them.
  test.each([
    [
      'flite-slt',
      '3 books: 图书, 2 本. Да!',
      ['flite-slt 3 books: ', 'espeak-zh 图书, 2 本. ', 'espeak-ru Да!'],
    ],
    ['espeak-yue', '你好 PDF 文件', ['espeak-yue 你好 ', 'flite-rms PDF ', 'espeak-yue 文件']],
    ['flite-rms', '2024年', ['espeak-zh 2024年']],
    ['espeak-kk', 'Сәлем 안녕', ['espeak-kk Сәлем ', 'espeak-ko 안녕']],
  ])('%s shares out %s', async (value, text, expected) => {
    // For "linux" the list is fixed and the reader is never called, so this works on any system.
    const voices = await listVoices(async () => '', 'linux')
    const runs = splitByScript(text, voices.find((voice) => voice.value === value) as Voice, voices)
    expect(runs.map((run) => `${run.voice.value} ${run.text}`)).toEqual(expected)
  })
})

// A dash is a minus only in some places: "–3" after a space is, while "10–20" becomes "10, 20",
// and "− Salt" at the start of a line is a bullet. Replaced signs bring their own spaces, so runs
// of spaces are squeezed before comparing.
test.each([
  ['It is −5 °C, or 23℉.', 'It is minus 5 degrees Celsius, or 23 degrees Fahrenheit.'],
  ['From –3° to 10–20', 'From minus 3 degrees to 10, 20'],
  ['€50, £1.5 million, ￥1,000. 20 €', '50 euros, 1.5 million pounds, 1,000 yen. 20 euros'],
  ['− Salt\n* * *\n10 − 3', 'Salt\n\n10 minus 3'],
  ['10 × 20 ÷ 5 ± 1', '10 times 20 divided by 5 plus or minus 1'],
  ['½ of 2½ m², 1⁄4', '1/2 of 2 1/2 m squared , 1/4'],
  ['Ｄｏｎ’t say “café” — please', "Don't say cafe , please"],
])('Flite is given words for the signs in "%s"', (text, expected) =>
  expect(
    toAscii(withPlainLetters(withoutSeparators(text)))
      .replace(/ +/g, ' ')
      .trim(),
  ).toBe(expected),
)

// The name may itself contain spaces and brackets; it ends only where a locale and "#" follow. The
// reader returns fixed output, so no program is run.
test.each([
  [
    'darwin',
    'Anna     de_DE    # Hallo!\nEddy (Japanese (Japan)) ja_JP    # Hi\n',
    ['Anna de-DE', 'Eddy (Japanese (Japan)) ja-JP'],
  ],
  ['win32', '[{"name":"Desktop Voice","locale":"en-US","gender":"Female"}]', ['Desktop Voice en-US']],
] as const)('the voice list of %s is read', async (platform, output, expected) => {
  const voices = await listVoices(async () => output, platform)
  expect(voices.map(({ name, locale }) => `${name} ${locale}`)).toEqual(expected)
})
