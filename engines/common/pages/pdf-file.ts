// Opens and draws PDFs with pdf.js.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Canvas } from '@napi-rs/canvas'
import {
  AnnotationMode,
  getDocument,
  type PDFDocumentProxy,
  VerbosityLevel,
} from 'pdfjs-host/legacy/build/pdf.mjs'
import { toError } from '../../../base/values'
import { EngineError } from '../errors'
import type { Frame } from './model'
import { texts } from './texts'

export interface PdfSource {
  path: string
  /** The folder of the package `pdfjs-host`, which holds its fonts and decoders. */
  pdfjsFolder: string
}

/** Limits the memory for very large pages, such as posters and maps. */
const MAX_CANVAS_PIXELS = 40_000_000

export async function openPdf({ path, pdfjsFolder }: PdfSource): Promise<PDFDocumentProxy> {
  const bytes = await readFile(path)
  const folder = (name: string) => `${join(pdfjsFolder, name)}/`
  try {
    return await getDocument({
      data: new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.length),
      cMapUrl: folder('cmaps'),
      standardFontDataUrl: folder('standard_fonts'),
      wasmUrl: folder('wasm'), // Scans are often stored as JPEG 2000 or JBIG2.
      verbosity: VerbosityLevel.ERRORS,
    }).promise
  } catch (cause) {
    const text = toError(cause).name === 'PasswordException' ? texts.locked : texts.damaged
    throw new EngineError(text(path), { cause })
  }
}

export interface PagePicture {
  canvas: Canvas
  /** Pixels for each point. */
  scale: number
}

/** Draws a page in its frame, without annotations. */
export async function drawPage(
  document: PDFDocumentProxy,
  { index, frame }: { index: number; frame: Frame },
  wantedScale: number,
): Promise<PagePicture> {
  const page = await document.getPage(index + 1)
  const scale = Math.min(wantedScale, Math.sqrt(MAX_CANVAS_PIXELS / (frame.width * frame.height)))
  const viewport = page.getViewport({ scale: scale / page.userUnit, rotation: frame.rotation })
  const canvas = createCanvas(document, viewport.width, viewport.height)
  await page.render({
    canvas: canvas as unknown as HTMLCanvasElement,
    viewport,
    annotationMode: AnnotationMode.DISABLE,
  }).promise
  page.cleanup()
  return { canvas, scale }
}

/** Uses the older canvas library that comes with pdf.js, since pdf.js throws on a canvas of ours. */
export function createCanvas(document: PDFDocumentProxy, width: number, height: number): Canvas {
  const factory = document.canvasFactory as { create(width: number, height: number): { canvas: Canvas } }
  return factory.create(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height))).canvas
}
