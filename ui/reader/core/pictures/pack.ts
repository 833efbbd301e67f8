import { toDataUrl } from '../../../common/data-url'
import { release } from './draw-page'

/** The canvas as a PNG picture; it holds nothing afterwards. Unlike `toDataURL`, this leaves the window free meanwhile. */
export async function pack(canvas: HTMLCanvasElement): Promise<string> {
  const packed = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  release(canvas)
  return packed ? toDataUrl(packed) : ''
}
