#!/usr/bin/env node
// Reads the text in a picture and prints it line by line. A program of its own, so that neither its models nor its work
// burden the host. It takes the arguments of RapidOcrOnnx and prints lines of the same form: either of the two may lie
// where the host looks for that program. Node.js starts this file as it is; that is why it is no TypeScript.
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { availableParallelism, constants, setPriority } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { Worker } from 'node:worker_threads'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import ort from 'onnxruntime-node'
import { DetectionService, Image } from 'paddleocr'

const MARGIN = 32 // pixels around the picture: text that touches its edge would not be found
const LEAST_CONFIDENCE = 0.5 // below it, patterns and dirt are taken for letters
const MAX_THREADS = Math.min(availableParallelism(), 4)
const LINES_WORTH_A_THREAD = 3 // each has to load the model first

const { values: options } = parseArgs({
  options: Object.fromEntries(
    // Lines that stand on their head would need the one for directions ("cls"). It takes too many others for them.
    ['models', 'det', 'rec', 'cls', 'keys', 'image'].map((name) => [name, { type: 'string' }]),
  ),
})

setPriority(constants.priority.PRIORITY_BELOW_NORMAL) // the window goes first
try {
  console.log(await recognize())
} catch (error) {
  console.error(error.message)
  process.exit(1)
}

async function recognize() {
  const picture = await readPicture(options.image)
  const boxes = inReadingOrder(await findLines(picture))
  const lines = await readLines(picture, boxes)
  const sure = lines.filter(({ confidence }) => confidence >= LEAST_CONFIDENCE)
  return [...sure.map(describeBox), ...sure.map(({ text }, n) => `textLine[${n}](${text})`)].join('\n')
}

async function readPicture(path) {
  const source = await loadImage(await readFile(path))
  const canvas = createCanvas(source.width + 2 * MARGIN, source.height + 2 * MARGIN)
  const context = canvas.getContext('2d')
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(source, MARGIN, MARGIN)
  const { width, height, data } = context.getImageData(0, 0, canvas.width, canvas.height)
  const pixels = new Uint8Array(new SharedArrayBuffer(data.length)) // for all threads
  pixels.set(data)
  return new Image(width, height, data.length / (width * height), pixels)
}

async function findLines(picture) {
  const model = await ort.InferenceSession.create(join(options.models, options.det), {
    intraOpNumThreads: MAX_THREADS,
  })
  return new DetectionService(ort, model, { channelOrder: 'bgr' }).run(picture)
}

/** From top to bottom, and what stands side by side from left to right. */
function inReadingOrder(boxes) {
  const rows = []
  for (const box of boxes.toSorted((a, b) => middle(a) - middle(b))) {
    const row = rows.at(-1)
    if (row && middle(box) - middle(row[0]) < row[0].height / 2) row.push(box)
    else rows.push([box])
  }
  return rows.flatMap((row) => row.sort((a, b) => a.x - b.x))
}

function middle({ y, height }) {
  return y + height / 2
}

/** Several at a time: the engine's own threads spend more time waiting for each other than such small work takes. */
async function readLines(picture, boxes) {
  const lines = []
  let next = 0
  const readOn = async () => {
    const reader = new Worker(new URL('line-reader.js', import.meta.url), {
      workerData: {
        picture,
        model: join(options.models, options.rec),
        keys: join(options.models, options.keys),
      },
    })
    while (next < boxes.length) {
      const n = next++
      reader.postMessage(boxes[n])
      lines[n] = (await once(reader, 'message'))[0]
    }
    await reader.terminate()
  }
  const threads = Math.min(MAX_THREADS, Math.ceil(boxes.length / LINES_WORTH_A_THREAD))
  await Promise.all(Array.from({ length: threads }, readOn))
  return lines
}

function describeBox({ box, confidence }, n) {
  const points = box.points.map(({ x, y }) => `[x: ${x - MARGIN}, y: ${y - MARGIN}]`)
  return `TextBox[${n}](+padding)[score(${confidence.toFixed(6)}),${points.join(', ')}]`
}
