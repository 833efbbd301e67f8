// A thread that reads lines of a picture, each when its box is sent.
import { readFileSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import ort from 'onnxruntime-node'
import { Image, RecognitionService } from 'paddleocr'

const { picture, model, keys } = workerData
const image = new Image(picture.width, picture.height, picture.channels, picture.data)
const reader = new RecognitionService(
  ort,
  await ort.InferenceSession.create(model, { intraOpNumThreads: 1 }),
  {
    charactersDictionary: [...readFileSync(keys, 'utf8').trimEnd().split(/\r?\n/), ' '],
    channelOrder: 'bgr',
    imageWidth: 48, // at least; lines are as wide as they are
  },
)

parentPort.on('message', async (box) => {
  const [line] = await reader.run(image, [box])
  parentPort.postMessage(line)
})
