// Reference voices for speech: audio files, and the manifest in which the window describes them.
import { rm } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { cleanFileName } from '../../../base/file-names'
import { isRecord, textOf } from '../../../base/values'
import type { StoredVoice, VoiceAsset } from '../../../bridge/records'
import {
  ensureFolder,
  entryOf,
  foldName,
  type Handlers,
  inside,
  isPlainName,
  loadUnlessDamaged,
  pathExists,
  settled,
  writeJson,
} from '../../host'
import { copyFileWithProgress } from '../disk/host-files'
import { findOutsideFile, voiceFolder } from '../disk/outside-files'
import { saveBytes } from '../disk/temp-files'

export const voiceAssetRequests = {
  'file.saveTTSVoiceAsset': async ({ data, fileName }) =>
    saveBytes(await ensureVoiceFolder(), data, fileName, `voice-${Date.now()}.webm`),
  'file.importTTSVoiceAsset': ({ sourcePath, fileName }) => importVoice(sourcePath, fileName),
  'file.deleteTTSVoiceAsset': deleteVoice,
  'file.readTTSVoiceAssetsManifest': readVoiceAssets,
  'file.writeTTSVoiceAssetsManifest': ({ assets }) => writeManifest(assets),
} satisfies Handlers

/**
 * Lies in the same folder as the recordings, so deleteVoice has to refuse this name.
 */
const MANIFEST = 'manifest.json'

async function ensureVoiceFolder(): Promise<string> {
  const folder = voiceFolder()
  await ensureFolder(folder)
  return folder
}

/**
 * Copies a recording into the folder of voices. A voice that already has the resulting name is
 * replaced.
 */
async function importVoice(sourcePath: string, name?: string): Promise<VoiceAsset> {
  const source = sourcePath.trim()
  if (!source || !(await pathExists(source)))
    throw new CodedError('fileMissing', { path: source }, { message: 'Source audio file not found' })
  const extension = extname(source)
  // The wished name comes first, then the source's name without its extension. If cleaning leaves
  // nothing of it, the current time is used.
  const base = cleanFileName(name || basename(source, extension)) || `voice-${Date.now()}`
  // The extension is the source's even with a wished name: mine.mp3 named "a/b" is stored as
  // a-b.mp3.
  const fileName = base + (extension || '.wav')
  const path = inside(await ensureVoiceFolder(), fileName)
  if (!path) throw new Error(`"${fileName}" is no name for a file`)
  await copyFileWithProgress(source, path, { overwrite: true })
  return { path, fileName }
}

async function deleteVoice(fileName: string): Promise<void> {
  // Compared in folded form, so that another spelling of the manifest's name is refused too.
  if (foldName(fileName) === MANIFEST) throw new Error(`"${fileName}" is no voice`)
  // entryOf throws for a name that isn't a plain one. With force, a voice that is already gone is
  // no error.
  await rm(entryOf(await ensureVoiceFolder(), fileName), { force: true })
}

export async function readVoiceAssets(): Promise<StoredVoice[]> {
  const folder = await ensureVoiceFolder()
  const path = join(folder, MANIFEST)
  await settled(path)
  const manifest = await loadUnlessDamaged<unknown>(path, [])
  // The window wrote this content, or a backup brought it, so its shape is checked: anything but a
  // list counts as empty, and entries that are no records are left out.
  const voices = Array.isArray(manifest) ? manifest.filter(isRecord) : []
  return Promise.all(voices.map((voice) => withOwnFile(voice, folder)))
}

/** The manifest is part of backups, so the stored path may be that of another computer, or lead to any file of this one. */
async function withOwnFile(voice: StoredVoice, folder: string): Promise<StoredVoice> {
  const fileName = textOf(voice.fileName)
  // A name with a path in it, such as ../../../mine.mp3, gets no place in the folder.
  const ownPath = isPlainName(fileName) ? join(folder, fileName) : undefined
  // A recording in the folder wins over the stored path, which makes voices from another computer
  // work.
  if (ownPath && (await pathExists(ownPath))) return { ...voice, filePath: ownPath }
  // The window drops voices without a path, but a missing recording may come back.
  return { ...voice, filePath: (await findOutsideFile(textOf(voice.filePath))) ?? ownPath }
}

/**
 * Replaces the whole manifest. Anything but a list is stored as an empty one, with a count of 0.
 */
async function writeManifest(assets: unknown): Promise<{ path: string; count: number }> {
  const list = Array.isArray(assets) ? assets : []
  const path = join(await ensureVoiceFolder(), MANIFEST)
  await writeJson(path, list, 2)
  return { path, count: list.length }
}
