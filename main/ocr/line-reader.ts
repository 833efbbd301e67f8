// A process that receives pictures of single lines and returns their texts.
import { readFileSync } from 'node:fs'
import ort from 'onnxruntime-node'
import { Image, RecognitionService } from 'paddleocr'

/**
 * In coarse scans the model takes most spaces for gaps between letters, but still finds a space more likely than this.
 */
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
  imageWidth: 48, // The minimum. Longer lines keep their width.
})

process.on('message', async ({ width, height, channels, data }: Image) => {
  const picture = new Image(width, height, channels, data)
  const [line] = await reader.run(picture, [{ x: 0, y: 0, width, height }])
  process.send?.(line && { ...line, text: line.text.trim().replace(/ +/g, ' ') })
})

/**
 * Makes likely spaces win over "no letter". For each step along the line, the model returns the probabilities of "no
 * letter", all characters, and the space.
 */
function preferSpaces(probabilities: Float32Array, stepLength: number) {
  for (let none = 0; none < probabilities.length; none += stepLength) {
    const space = none + stepLength - 1
    const [ofNone, ofSpace] = [probabilities[none] as number, probabilities[space] as number]
    if (ofSpace < MIN_SPACE_PROBABILITY || ofSpace > ofNone) continue
    probabilities[none] = ofSpace
    probabilities[space] = ofNone
  }
}
