// Writes a model file that whisper.cpp loads and runs like any other, but that ignores the sound: for every window of 30 s it
// returns its script, and detects German. All layers are zero, so the next token depends only on the position.
import { writeFileSync } from 'node:fs'

const TOKENS = 51865 // The number in the multilingual models.
const END = 50257
const GERMAN = 50261
const FIRST_TIME = 50364 // Followed by one token for each 20 ms.
const PROMPT = 3 // The tokens for start, language and task.

/** "toy" has 8 MB. "base" needs as much computing as the real model of that name. */
const SIZES = { toy: { width: 64, heads: 1, layers: 1 }, base: { width: 512, heads: 8, layers: 6 } }

/** Start and end in seconds, and the text as tokens. At most 30 tokens in total. */
export type Script = [from: number, to: number, tokens: string[]][]

export function writeScriptedModel(path: string, script: Script, size: keyof typeof SIZES = 'toy') {
  const { width, heads, layers } = SIZES[size]
  const words = [Buffer.from(' ')]
  const time = (seconds: number) => FIRST_TIME + Math.round(seconds * 50)
  const word = (piece: string) => words.push(Buffer.from(piece)) - 1
  const said = [...script.flatMap(([from, to, pieces]) => [time(from), ...pieces.map(word), time(to)]), END]
  const distinct = [...new Set([...said, GERMAN])]
  const numbers = (...values: number[]) => Buffer.from(Int32Array.from(values).buffer)
  const parts: Buffer[] = [
    numbers(0x67676d6c, TOKENS, 1500, width, heads, layers, 448, width, heads, layers, 80, 1),
  ]
  parts.push(numbers(80, 201), Buffer.alloc(80 * 201 * 4), numbers(END))
  for (let id = 0; id < END; id++) {
    const bytes = words[id] ?? Buffer.from(`<${id}>`)
    parts.push(numbers(bytes.length), bytes)
  }

  function tensor(
    name: string,
    shape: number[],
    isHalf = false,
    fill?: (values: Uint16Array | Float32Array) => void,
  ) {
    const values = new (isHalf ? Uint16Array : Float32Array)(shape.reduce((a, b) => a * b))
    fill?.(values)
    parts.push(
      numbers(shape.length, name.length, +isHalf, ...shape),
      Buffer.from(name),
      Buffer.from(values.buffer),
    )
  }
  function norm(name: string) {
    tensor(`${name}.weight`, [width], false, (values) => values.fill(1))
    tensor(`${name}.bias`, [width])
  }
  function linear(name: string, inputs: number, outputs: number, hasBias = true) {
    tensor(`${name}.weight`, [inputs, outputs], true)
    if (hasBias) tensor(`${name}.bias`, [outputs])
  }
  function block(name: string, attentions: string[]) {
    for (const attention of attentions) {
      norm(`${name}.${attention}_ln`)
      for (const part of ['query', 'key', 'value', 'out'])
        linear(`${name}.${attention}.${part}`, width, width, part !== 'key')
    }
    norm(`${name}.mlp_ln`)
    linear(`${name}.mlp.0`, width, 4 * width)
    linear(`${name}.mlp.2`, 4 * width, width)
  }

  tensor('encoder.positional_embedding', [width, 1500])
  for (const [name, inputs] of [
    ['conv1', 80],
    ['conv2', width],
  ] as const) {
    tensor(`encoder.${name}.weight`, [3, inputs, width], true)
    tensor(`encoder.${name}.bias`, [1, width])
  }
  norm('encoder.ln_post')
  norm('decoder.ln')
  for (let layer = 0; layer < layers; layer++) {
    block(`encoder.blocks.${layer}`, ['attn'])
    block(`decoder.blocks.${layer}`, ['attn', 'cross_attn'])
  }
  tensor('decoder.token_embedding.weight', [width, TOKENS], true, (values) => {
    for (const [axis, id] of distinct.entries()) values[id * width + axis] = 0x4400 // 4.0
  })
  tensor('decoder.positional_embedding', [width, 448], false, (values) => {
    values[distinct.indexOf(GERMAN)] = 1000 // The detection asks for the token after the first one.
    for (let at = PROMPT - 1; at < 448; at++)
      values[at * width + distinct.indexOf(said[at - PROMPT + 1] ?? END)] = 1000
  })
  writeFileSync(path, Buffer.concat(parts))
}
