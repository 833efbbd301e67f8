// Lets a speech plugin read the scenes aloud.
import { copyFile } from 'node:fs/promises'
import { extname, join, relative, sep } from 'node:path'
import { sumBy } from 'es-toolkit'
import { promiseWithTimeout } from '../../../base/timeout'
import { messageOf, textOf } from '../../../base/values'
import type { NarrationAsset } from '../../../bridge/video-projects'
import { appLogger, createUuid, ensureFolder, isStrictlyInside } from '../../host'
import { probeAudioDuration } from '../../library'
import { loadConfiguredPlugin, runTtsGenerate } from '../../plugins'
import { hyperframesWindow } from '../desktop'
import type { Storyboard, StoryboardScene } from '../storyboard/storyboard'

const SAMPLE_RATE = 24_000
/** For the few sentences of one scene, on a slow computer. */
const SPEECH_TIMEOUT_MS = 5 * 60_000
/**
 * speakScene also recognises a timeout by this text.
 */
const TOO_SLOW = 'The speech plugin did not answer in time.'
const PAUSE_SECONDS = 0.5 // Between the last word and the next scene.

/**
 * An absent `enabled` means no narration. `speed` may be text, such as '1.2'.
 */
export interface NarrationRequest {
  projectPath: string
  projectName: string
  storyboard: Storyboard
  enabled?: boolean
  pluginId?: string
  voice?: string
  speed?: number | string
  language?: string
}

/**
 * With an error, the storyboard is the one from the request, while the assets list the files that
 * were made before the failure.
 */
export interface NarrationResult {
  storyboard: Storyboard
  assets: NarrationAsset[]
  error?: string
}

/** Throws only when its folder can't be created. When one scene fails, none is narrated. */
export async function generateSceneNarration(request: NarrationRequest): Promise<NarrationResult> {
  const { projectPath, storyboard, enabled, pluginId } = request
  // Declared outside the try block, so that the catch block can still return what was spoken.
  const assets: NarrationAsset[] = []
  if (!enabled) return { storyboard, assets }
  const plugin = textOf(pluginId)
  if (!plugin) return { storyboard, assets, error: 'TTS service is not configured.' }
  const folder = join(projectPath, 'assets', 'narration')
  await ensureFolder(folder)
  try {
    const win = hyperframesWindow()
    const speaker = { plugin: await loadConfiguredPlugin(plugin), win }
    const scenes: StoryboardScene[] = []
    for (const [sceneIndex, scene] of storyboard.scenes.entries()) {
      const text = scene.voiceover.trim()
      if (!text) {
        // A scene without words stays as it is but keeps its place, so that later indexes still
        // match the storyboard.
        scenes.push(scene)
        continue
      }
      const path = await speakScene(speaker, request, { sceneIndex, text, folder })
      // The storyboard uses forward slashes on Windows too.
      const relativePath = relative(projectPath, path).split(sep).join('/')
      assets.push({ sceneIndex, relativePath, text })
      scenes.push({
        ...scene,
        durationSeconds: Math.max(scene.durationSeconds, await secondsWithPause(path)),
        audioPath: relativePath,
        audioSource: 'tts',
      })
    }
    // Only the growth is added, so a total that differs from the sum of its scenes keeps that
    // difference. Scenes of 8, 8 and 8 that become 11, 8 and 11 add 6.
    const added = sumBy(scenes, durationOf) - sumBy(storyboard.scenes, durationOf)
    return {
      storyboard: { ...storyboard, durationSeconds: storyboard.durationSeconds + added, scenes },
      assets,
    }
  } catch (error) {
    appLogger.warn('Hyperframes narration generation failed:', error)
    // The list of new scenes is dropped here, which is what keeps a partly narrated storyboard
    // from getting out.
    return { storyboard, assets, error: messageOf(error) || 'Narration generation failed.' }
  }
}

const durationOf = ({ durationSeconds }: StoryboardScene) => durationSeconds

/**
 * Resolves with a path inside the narration folder, wherever the plugin put its sound.
 */
async function speakScene(
  speaker: Parameters<typeof runTtsGenerate>[0],
  { projectName, voice, speed, language }: NarrationRequest,
  { sceneIndex, text, folder }: { sceneIndex: number; text: string; folder: string },
): Promise<string> {
  const fileName = `${projectName}-scene-${sceneIndex + 1}`
  const outputPath = join(folder, `${fileName}.wav`)
  // A new id for each scene, so that a cancellation reaches this speech alone.
  const signalId = `hyperframes-tts:${createUuid()}`
  // A speed that is absent, zero or not a number becomes 1.
  const speaking = runTtsGenerate(speaker, {
    text,
    voice,
    speed: Number(speed) || 1,
    language: language || 'zh-CN',
    sampleRate: SAMPLE_RATE,
    fileFormat: 'wav',
    fileName,
    outputDir: folder,
    outputPath,
    newFile: true,
    signalId,
  })
  // The timeout only ends the waiting, so the plugin has to be told to stop. Its own errors need
  // no cancellation, and a plugin may lack the method.
  const { data } = await promiseWithTimeout(speaking, SPEECH_TIMEOUT_MS, TOO_SLOW).catch((error) => {
    if (error.message === TOO_SLOW) speaker.plugin.cancelProcess?.(signalId)
    throw error
  })
  const path = textOf(data)
  // An answer without a path is a failure, even if the plugin reported none.
  if (!path) throw new Error(`Scene ${sceneIndex + 1} narration failed.`)
  if (isStrictlyInside(folder, path)) return path
  // The video tool can only read files in the project's folder.
  const copy = join(folder, fileName + extname(path))
  // Replaces the copy of an earlier run. The plugin's file stays where it is.
  await copyFile(path, copy)
  return copy
}

/**
 * Rounds up to whole seconds, so the pause lasts at least half a second: 9.8 gives 11, and 9.5
 * gives 10.
 */
const secondsWithPause = async (path: string): Promise<number> =>
  Math.ceil((await probeAudioDuration(path)) + PAUSE_SECONDS)
