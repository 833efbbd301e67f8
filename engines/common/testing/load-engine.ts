// Loads an engine as it is shipped, bundled and with the host's real tools. Call `ownUserData()` at the top of the test file.
import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { once } from 'es-toolkit'
import type { PluginContext } from '../../../base/plugin/context'
import { aiServices } from '../../../main/agent'
import {
  ffmpeg,
  ffmpegPath,
  ffprobePath,
  resolveLibrary,
  runProcess,
  startProcess,
  userDataFolder,
} from '../../../main/host'
import { recognizeImage } from '../../../main/ocr'

export interface TestEngine {
  call<T = unknown>(operation: string, ...args: unknown[]): Promise<T>
  events: { type: string; data: unknown }[]
  /** The ids of the processes that the engine has started with `startProcess`. */
  processIds: number[]
  dataFolder: string
}

/** Creates an empty folder that is removed after the test file. */
export const scratchFolder = () => mkdtempSync(join(userDataFolder(), 'scratch-'))

/** Returns a function that creates an instance. It takes settings, and replacements for members of the context. */
export function engineLoader(name: string) {
  const load = once(async () => {
    const folder = scratchFolder()
    await promisify(execFile)(process.execPath, ['scripts/engines.mjs', 'bundle', `engines/${name}`, folder])
    return createRequire(import.meta.url)(join(folder, 'index.js'))
  })
  return async (settings: Partial<PluginContext> = {}): Promise<TestEngine> => {
    const engine = { events: [], processIds: [], dataFolder: scratchFolder() }
    const instance = await (await load()).getInstance({ ...testContext(engine), ...settings })
    return { ...engine, call: async (operation, ...args) => instance[operation](...args) }
  }
}

function testContext({ events, processIds, dataFolder }: Omit<TestEngine, 'call'>) {
  const modelFolder = join(dataFolder, 'models')
  mkdirSync(modelFolder)
  return {
    pluginDataDir: dataFolder,
    ffmpeg,
    ffmpegPath,
    ffprobePath,
    eventEmitter: (type: string, data: unknown) => void events.push({ type, data }),
    getSystemProxyConfig: async () => null,
    getVoiceInfoByValue: async () => ({ audioUrl: null }),
    getWhisperModelPath: () => modelFolder,
    getLanguage: () => 'en',
    resolveLibrary,
    recognizeImage,
    aiServices,
    runProcess,
    startProcess(...call: Parameters<typeof startProcess>) {
      const child = startProcess(...call)
      if (child.pid) processIds.push(child.pid)
      return child
    },
  }
}
