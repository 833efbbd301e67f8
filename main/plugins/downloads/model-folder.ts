import { join, resolve } from 'node:path'
import { textOf } from '../../../base/values'
import { getAppPaths, readSetting } from '../../host'

/** The folder in which the speech-recognition models lie now. It may not exist yet. */
export function getWhisperModelPath(): string {
  const chosen = readSetting('whisper')?.path
  return chosen && textOf(chosen) ? resolve(chosen) : getWhisperDefaultPath()
}

export const getWhisperDefaultPath = (): string => join(getAppPaths().model.path, 'whisper')
