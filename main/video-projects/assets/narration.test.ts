/*
 * Runs the narration of whole storyboards on a real temporary folder, with a faked speech plugin
 * whose behaviour depends on the text it gets. ffmpeg makes one silent sound file up front, and
 * each successful answer names that same file. The expected durations therefore all follow from
 * its length of 9.8 seconds. The tests share the folder, so files of an earlier test are still
 * there in a later one.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { TTSGenerateRequest } from '../../../bridge/plugins'
import { ffmpeg } from '../../host'
import { FakePlatform } from '../../host/testing/fake-platform'
import { setDesktop } from '../desktop'
import type { Storyboard, StoryboardScene } from '../storyboard/storyboard'
import { generateSceneNarration } from './narration'

const folder = mkdtempSync(join(tmpdir(), 'sivu-narration-'))
const elsewhere = join(folder, 'plugin.wav')

/**
 * Vitest moves vi.mock above the imports, so the function that its factory uses has to be hoisted
 * too.
 */
const cancelProcess = vi.hoisted(() => vi.fn())
vi.mock('../../plugins', () => ({
  loadConfiguredPlugin: async () => ({ cancelProcess }),
  runTtsGenerate: async (_speaker: unknown, { text }: TTSGenerateRequest) => {
    if (text === 'fails') throw new Error('The voice is gone')
    if (text === 'hangs') return new Promise(() => {})
    // This file lies outside assets/narration, so each spoken scene also goes through the copying
    // in speakScene.
    return { success: true, data: elsewhere }
  },
}))

beforeAll(async () => {
  await ffmpeg.run(['-f', 'lavfi', '-i', 'anullsrc=r=8000', '-t', '9.8', elsewhere])
  const platform = new FakePlatform()
  // The narration asks for the window before it loads the plugin.
  setDesktop({
    platform,
    window: await platform.windows.open({ page: '', title: '', size: { width: 1, height: 1 } }),
  })
})
afterAll(() => rmSync(folder, { recursive: true }))

const scene = (voiceover: string) => ({ voiceover, durationSeconds: 8 }) as StoryboardScene

function narrate(voiceovers: string[]) {
  const storyboard = { durationSeconds: 24, scenes: voiceovers.map(scene) } as Storyboard
  const project = { projectPath: folder, projectName: 'trees', storyboard }
  return generateSceneNarration({ ...project, enabled: true, pluginId: 'Voice' })
}

test('a scene lasts until its last word and a pause, and its sound lies in the project', async () => {
  const { storyboard, error } = await narrate(['A long sentence', '  ', 'Another'])
  expect(error).toBeUndefined()
  // Two scenes grow from 8 to 11 seconds, since 9.8 + 0.5 is rounded up, so 24 becomes 30.
  expect(storyboard.durationSeconds).toBe(30)
  expect(storyboard.scenes).toMatchObject([
    { durationSeconds: 11, audioPath: 'assets/narration/trees-scene-1.wav', audioSource: 'tts' },
    scene('  '),
    { durationSeconds: 11, audioPath: 'assets/narration/trees-scene-3.wav' },
  ])
  // Files are numbered by scene, so the silent second one leaves a gap.
  expect(readdirSync(join(folder, 'assets/narration'))).toEqual(['trees-scene-1.wav', 'trees-scene-3.wav'])
})

test('when one scene fails, none is narrated', async () => {
  const { storyboard, assets, error } = await narrate(['Spoken', 'fails'])
  // The first scene's file was written before the failure, so its asset is still listed although
  // the scene is unchanged.
  expect({ error, scenes: storyboard.scenes, count: assets.length }).toEqual({
    error: 'The voice is gone',
    scenes: [scene('Spoken'), scene('fails')],
    count: 1,
  })
})

test('a voice that never answers is cancelled', async () => {
  // Only setTimeout is faked. The real interval moves its clock a minute every 10 ms, because the
  // limit is set after some asynchronous steps and a single jump could come too early.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const minutes = setInterval(() => vi.advanceTimersByTime(60_000), 10)
  onTestFinished(() => {
    clearInterval(minutes)
    vi.useRealTimers()
  })
  expect(await narrate(['hangs'])).toMatchObject({ error: 'The speech plugin did not answer in time.' })
  expect(cancelProcess).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^hyperframes-tts:/))
})
