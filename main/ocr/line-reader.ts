// A process that reads pictures of single lines, as they come.
import { readFileSync } from 'node:fs'
import ort from 'onnxruntime-node'
import { Image, RecognitionService } from 'paddleocr'

/** In a coarse scan the model takes most spaces for gaps between letters, but gives them more than this. */
const MIN_SPACE_PROBABILITY = 0.1

const [model, keys] = process.argv.slice(2) as [string, string]
const session = await ort.InferenceSession.create(model, { intraOpNumThreads: 1 })
const infer = session.run.bind(session)
session.run = async (...args: Parameters<typeof infer>) => {
  const results = await infer(...args)
  for (const { data, dims } of Object.values(results)) preferSpaces(data as Float32Array, dims[2] as number)
  return results
}
const reader = new RecognitionService(ort, session, {
  charactersDictionary: [...readFileSync(keys, 'utf8').trimEnd().split(/\r?\n/), ' '],
  channelOrder: 'bgr',
  imageWidth: 48, // at least; lines are as wide as they are
})

process.on('message', async ({ width, height, channels, data }: Image) => {
  const picture = new Image(width, height, channels, data)
  const [line] = await reader.run(picture, [{ x: 0, y: 0, width, height }])
  process.send?.(line && { ...line, text: line.text.trim().replace(/ +/g, ' ') })
})

/** For each step along the line, the model gives the probabilities of "no letter", of all characters, and of the space. */
function preferSpaces(probabilities: Float32Array, stepLength: number) {
  for (let none = 0; none < probabilities.length; none += stepLength) {
    const space = none + stepLength - 1
    const [ofNone, ofSpace] = [probabilities[none] as number, probabilities[space] as number]
    if (ofSpace < MIN_SPACE_PROBABILITY || ofSpace > ofNone) continue
    probabilities[none] = ofSpace
    probabilities[space] = ofNone
  }
}
