// A process that reads pictures of single lines, as they come.
import { readFileSync } from 'node:fs'
import ort from 'onnxruntime-node'
import { Image, RecognitionService } from 'paddleocr'

const [model, keys] = process.argv.slice(2) as [string, string]
const reader = new RecognitionService(
  ort,
  await ort.InferenceSession.create(model, { intraOpNumThreads: 1 }),
  {
    charactersDictionary: [...readFileSync(keys, 'utf8').trimEnd().split(/\r?\n/), ' '],
    channelOrder: 'bgr',
    imageWidth: 48, // at least; lines are as wide as they are
  },
)

process.on('message', async ({ width, height, channels, data }: Image) => {
  const picture = new Image(width, height, channels, data)
  const [line] = await reader.run(picture, [{ x: 0, y: 0, width, height }])
  process.send?.(line)
})
