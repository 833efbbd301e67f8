import { rmSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { OcrResult } from '../../bridge/records'
import { appLogger, getAppPaths, systemContext } from '../host'
import { readPicture } from './programs'

/** Takes a data URL, or the path of a picture. Returns "" when recognition fails, and logs the reason. */
export async function recognizeImageText(image: string): Promise<OcrResult | ''> {
  if (!image.startsWith('data:image')) return recognize(image)
  const path = temporaryPicture()
  const remove = () => rmSync(path, { force: true })
  process.once('exit', remove) // Quitting doesn't wait for a running recognition.
  try {
    const dimensions = await saveDataUrl(image, path)
    const result = await recognize(path)
    return result && { ...result, dimensions }
  } finally {
    process.off('exit', remove)
    remove()
  }
}

/** Throws when recognition is missing or fails. */
export const recognizeImage = (path: string, signal?: AbortSignal): Promise<OcrResult> =>
  readPicture(resolve(path), signal)

async function recognize(path: string): Promise<OcrResult | ''> {
  try {
    return await recognizeImage(path)
  } catch (error) {
    const program = process.platform === 'darwin' ? 'vision' : 'paddle'
    appLogger.error(`${program} ocr error: `, { error, context: systemContext() })
    return ''
  }
}

let lastTime = 0

/** The name is the time in milliseconds, increased if another picture has it already. */
function temporaryPicture(): string {
  lastTime = Math.max(Date.now(), lastTime + 1)
  return join(getAppPaths().sivuData.path, `${lastTime}.png`)
}

async function saveDataUrl(url: string, path: string) {
  const bytes = Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
  await writeFile(path, bytes)
  return pngSize(bytes)
}

const PNG_HEADER = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', 'latin1')

/** Returns zeros for anything but a PNG file. */
function pngSize(bytes: Buffer) {
  const isPng = bytes.length >= 24 && bytes.subarray(0, PNG_HEADER.length).equals(PNG_HEADER)
  return isPng ? { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) } : { width: 0, height: 0 }
}
