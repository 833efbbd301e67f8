#!/usr/bin/env node
// Reads the text in a picture and prints it line by line. It is a separate program, so that its models and its work
// don't burden the host. It takes the arguments of RapidOcrOnnx and prints lines of the same form. Its first line lets
// it be started through the link that earlier versions of the set-up created in place of that program.
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import type { Canvas } from '@napi-rs/canvas'
import { median } from 'es-toolkit'
import ort from 'onnxruntime-node'
import { DetectionService, Image } from 'paddleocr'
import { type Box, distance, inReadingOrder, isVertical } from '../../base/reading-order'
import { messageOf } from '../../base/values'

// No text is drawn here, and loading the fonts takes longer than reading a line.
process.env.DISABLE_SYSTEM_FONTS_LOAD = '1'
const { createCanvas, loadImage } = await import('@napi-rs/canvas')

const MARGIN = 32 // Pixels around the picture, because text at its edge would not be found.
const LEAST_CONFIDENCE = 0.5 // Results below it are often patterns or dirt.
const DETECTION_SIZE = 960 // pixels
const MAX_DETECTION_SIZE = 2400 // pixels; the time grows with the square
// Heights of a line, in pixels of the picture that the detection model gets. It misses whole lines of small print.
const SMALL_PRINT = 18
const GOOD_LINE_HEIGHT = 28
const LINE_HEIGHT = 48 // pixels
const MAX_CORES = Math.min(Math.ceil(availableParallelism() / 2), 4) // The other cores are left for the window.
const PIXELS_PER_READER = 500 // Of the picture's height: about eight lines.

interface Line {
  text: string
  confidence: number
}

const textOption = { type: 'string', default: '' } as const
const { values: options } = parseArgs({
  options: {
    models: textOption,
    det: textOption,
    rec: textOption,
    cls: textOption, // Unused: this model finds upside-down lines, but takes too many others for them.
    keys: textOption,
    image: textOption,
  },
})

try {
  console.log(await recognize())
} catch (error) {
  console.error(messageOf(error))
  process.exit(1)
}

async function recognize() {
  const picture = await readPicture(options.image)
  const readers = startReaders(picture) // They load their model while `findLines` is running.
  const boxes = inReadingOrder(await findLines(picture))
  const lines = await readLines(
    boxes.map((box) => cutLine(picture, box)),
    readers,
  )
  const sure = lines
    .map((line, n) => ({ ...line, box: boxes[n] as Box }))
    .filter(({ confidence }) => confidence >= LEAST_CONFIDENCE)
  return [...sure.map(describeBox), ...sure.map(({ text }, n) => `textLine[${n}](${text})`)].join('\n')
}

async function readPicture(path: string) {
  const source = await loadImage(await readFile(path))
  const canvas = createCanvas(source.width + 2 * MARGIN, source.height + 2 * MARGIN)
  const context = canvas.getContext('2d')
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(source, MARGIN, MARGIN)
  return canvas
}

/** Searches a small copy of the picture first, and a larger one only if the lines are small. */
async function findLines(picture: Canvas) {
  const model = await ort.InferenceSession.create(join(options.models, options.det), {
    intraOpNumThreads: MAX_CORES,
  })
  const service = new DetectionService(ort, model, { channelOrder: 'bgr', maxSideLength: MAX_DETECTION_SIZE })
  const findAtSize = async (size: number) => {
    const scale = Math.min(1, size / Math.max(picture.width, picture.height))
    const boxes = await service.run(pixelsOf(scaleDown(picture, scale)))
    return {
      scale,
      lines: boxes.map(({ points }) => points?.map(({ x, y }) => ({ x: x / scale, y: y / scale })) as Box),
    }
  }
  const { scale, lines } = await findAtSize(DETECTION_SIZE)
  const height = scale * median(lines.map(heightOf))
  if (scale === 1 || lines.length === 0 || height >= SMALL_PRINT) return lines
  const size = Math.min(MAX_DETECTION_SIZE, (DETECTION_SIZE * GOOD_LINE_HEIGHT) / height)
  return (await findAtSize(size)).lines
}

function scaleDown(picture: Canvas, scale: number) {
  const small = createCanvas(Math.round(picture.width * scale), Math.round(picture.height * scale))
  const context = small.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, small.width, small.height)
  return small
}

function pixelsOf(canvas: Canvas) {
  const { width, height, data } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height)
  return new Image(width, height, 4, new Uint8Array(data.buffer))
}

/** Returns the shorter side of the box, because lines can be vertical. */
function heightOf([topLeft, topRight, , bottomLeft]: Box) {
  return Math.min(distance(topLeft, topRight), distance(topLeft, bottomLeft))
}

/** Cuts out a line, turned upright and scaled to the height that the model needs. */
function cutLine(picture: Canvas, box: Box) {
  const [start, end, , below] = isVertical(box) ? ([...box.slice(1), box[0]] as Box) : box
  const scale = LINE_HEIGHT / distance(start, below)
  const canvas = createCanvas(Math.ceil(distance(start, end) * scale), LINE_HEIGHT)
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.scale(scale, scale)
  context.rotate(-Math.atan2(end.y - start.y, end.x - start.x))
  context.drawImage(picture, -start.x, -start.y)
  return pixelsOf(canvas)
}

/**
 * Starts several processes. With its own threads, the engine would spend most of the time on waiting, because the jobs
 * are small. When several threads of one process load it, it corrupts its memory.
 */
function startReaders({ height }: Canvas) {
  const program = join(import.meta.dirname, 'line-reader.mjs')
  const models = [join(options.models, options.rec), join(options.models, options.keys)]
  const count = Math.min(MAX_CORES, Math.ceil(height / PIXELS_PER_READER))
  return Array.from({ length: count }, () => fork(program, models, { serialization: 'advanced' }))
}

async function readLines(pictures: Image[], readers: ChildProcess[]) {
  const lines: Line[] = []
  let next = 0
  const readRemaining = async (reader: ChildProcess) => {
    while (next < pictures.length) {
      const n = next++
      reader.send(pictures[n] as Image)
      lines[n] = (await once(reader, 'message'))[0]
    }
    reader.disconnect()
  }
  await Promise.all(readers.flatMap((reader) => [readRemaining(reader), waitForExit(reader)]))
  return lines
}

async function waitForExit(reader: ChildProcess) {
  const [code, signal] = await once(reader, 'exit')
  if (code !== 0) throw new Error(`Reading lines ended with ${code ?? signal}`)
}

function describeBox({ box, confidence }: Line & { box: Box }, n: number) {
  const points = box.map(({ x, y }) => `[x: ${Math.round(x - MARGIN)}, y: ${Math.round(y - MARGIN)}]`)
  return `TextBox[${n}](+padding)[score(${confidence.toFixed(6)}),${points.join(', ')}]`
}
