// A thread that reads pictures of single lines, as they come.
import { readFileSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import ort from 'onnxruntime-node'
import { Image, RecognitionService } from 'paddleocr'

const { model, keys } = workerData as { model: string; keys: string }
const reader = new RecognitionService(
  ort,
  await ort.InferenceSession.create(model, { intraOpNumThreads: 1 }),
  {
    charactersDictionary: [...readFileSync(keys, 'utf8').trimEnd().split(/\r?\n/), ' '],
    channelOrder: 'bgr',
    imageWidth: 48, // at least; lines are as wide as they are
  },
)

parentPort?.on('message', async ({ width, height, channels, data }: Image) => {
  const picture = new Image(width, height, channels, data)
  const [line] = await reader.run(picture, [{ x: 0, y: 0, width, height }])
  parentPort?.postMessage(line)
})
