// Reference voices for speech: audio files, and the manifest in which the window describes them.
import { basename, extname, join } from 'node:path'
import type { OpenRecord, VoiceAsset } from '../../../bridge/records'
import {
  ensureFolder,
  type Handlers,
  inside,
  pathExists,
  readJson,
  resolveUserDataPath,
  writeJson,
} from '../../host'
import { cleanFileName, copyFileWithProgress } from '../disk/host-files'
import { saveBytes } from '../disk/temp-files'

export const voiceAssetRequests = {
  'file.saveTTSVoiceAsset': async ({ data, fileName }) =>
    saveBytes(await ensureVoiceFolder(), data, fileName, `voice-${Date.now()}.webm`),
  'file.importTTSVoiceAsset': ({ sourcePath, fileName }) => importVoice(sourcePath, fileName),
  'file.readTTSVoiceAssetsManifest': readVoiceAssets,
  'file.writeTTSVoiceAssetsManifest': ({ assets }) => writeManifest(assets),
} satisfies Handlers

const MANIFEST = 'manifest.json'

async function ensureVoiceFolder(): Promise<string> {
  const folder = resolveUserDataPath('SivuData/tts/voice-assets')
  await ensureFolder(folder)
  return folder
}

async function importVoice(sourcePath: string, name?: string): Promise<VoiceAsset> {
  const source = sourcePath.trim()
  if (!source || !(await pathExists(source))) throw new Error('Source audio file not found')
  const extension = extname(source)
  const base = cleanFileName(name || basename(source, extension)) || `voice-${Date.now()}`
  const fileName = base + (extension || '.wav')
  const path = inside(await ensureVoiceFolder(), fileName)
  if (!path) throw new Error(`"${fileName}" is no name for a file`)
  await copyFileWithProgress(source, path, { overwrite: true })
  return { path, fileName }
}

export async function readVoiceAssets(): Promise<OpenRecord[]> {
  const manifest = await readJson<unknown>(join(await ensureVoiceFolder(), MANIFEST), []).catch(() => [])
  return Array.isArray(manifest) ? manifest : []
}

async function writeManifest(assets: unknown): Promise<{ path: string; count: number }> {
  const list = Array.isArray(assets) ? assets : []
  const path = join(await ensureVoiceFolder(), MANIFEST)
  await writeJson(path, list, 2)
  return { path, count: list.length }
}
