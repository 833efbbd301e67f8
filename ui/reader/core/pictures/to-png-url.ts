import { toDataUrl } from '../../../common/data-url'
import { release } from './draw-page'

/**
 * Returns the canvas as the data URL of a PNG picture, and releases it. Unlike `toDataURL`, this does not block the
 * window.
 */
export async function toPngUrl(canvas: HTMLCanvasElement): Promise<string> {
  const packed = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  release(canvas)
  return packed ? toDataUrl(packed) : ''
}
