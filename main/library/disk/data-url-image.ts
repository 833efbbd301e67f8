import { replaceFile } from '../../host'

/**
 * Writes the picture of a data URL to a file. Returns its size in pixels, which is 0 when it can't be decoded.
 * Part of the host's public interface; only tests call it so far.
 */
export async function saveDataUrlPng(
  dataUrl: string,
  path: string,
  format = 'png',
): Promise<{ width: number; height: number }> {
  const bytes = Buffer.from(dataUrl.replace(`data:image/${format};base64,`, ''), 'base64')
  const { loadImage } = await import('@napi-rs/canvas')
  const { width, height } = await loadImage(bytes).catch(() => ({ width: 0, height: 0 }))
  await replaceFile(path, bytes)
  return { width, height }
}
