// The audio paths of the service stand-in. With the model "slow" neither ever answers.
//
// Speech is made by Flite, whatever the voice. The text of a transcription says how long the upload is. Its form depends on
// the model:
//   timed        a segment "Second N." of 4 s for every 5 s
//   timed-1mb    the same, behind a gateway that refuses more than 1 MB
//   text-only    only `text`, in every format
//   no-verbose   the same, and refuses the format "verbose_json" with 400
import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { promisify } from 'node:util'

const MAX_UPLOAD_BYTES = 25_000_000
const MAX_GATEWAY_BYTES = 1_048_576
const MAX_INPUT_CHARS = 1000

function send(response, status, body) {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}

const refuse = (response, status, message) => send(response, status, { error: { message } })

export async function speak(response, { model, input }) {
  if (model === 'slow') return
  if (!input || input.length > MAX_INPUT_CHARS) return refuse(response, 400, 'input is empty or too long')
  const folder = await mkdtemp(join(tmpdir(), 'sivu-stand-in-'))
  try {
    const path = join(folder, 'speech.wav')
    await promisify(execFile)('flite', ['-voice', 'rms', '-t', input, '-o', path])
    const wav = await readFile(path)
    // Services stream their speech, so the header doesn't know the length.
    for (const offset of [4, 40]) wav.writeUInt32LE(0xffffffff, offset)
    response.writeHead(200, { 'content-type': 'audio/wav' }).end(wav)
  } finally {
    await rm(folder, { recursive: true })
  }
}

export function transcribe(response, { model, file, response_format: format }) {
  if (model === 'slow') return
  if (!file?.seconds) return refuse(response, 400, 'file is no WAV')
  if (file.bytes > MAX_UPLOAD_BYTES) return refuse(response, 413, 'file is too large')
  if (model === 'timed-1mb' && file.bytes > MAX_GATEWAY_BYTES)
    return response.writeHead(413).end('<html><title>413 Request Entity Too Large</title></html>')
  const isVerbose = format === 'verbose_json'
  if (model === 'no-verbose' && isVerbose) return refuse(response, 400, 'response_format is not supported')
  const text = `This piece has ${Math.round(file.seconds)} seconds.`
  if (!model.startsWith('timed') || !isVerbose) return send(response, 200, { text })
  const segments = Array.from({ length: Math.floor(file.seconds / 5) }, (_, index) => ({
    start: index * 5,
    end: index * 5 + 4,
    text: ` Second ${index * 5}.`,
  }))
  send(response, 200, { text, segments })
}

/** Returns the fields of an upload, with its file as {bytes, seconds}, or null if the upload was cut off. */
export async function readForm(request) {
  try {
    const headers = { 'content-type': request.headers['content-type'] }
    const { file, ...fields } = Object.fromEntries(
      await new Response(await buffer(request), { headers }).formData(),
    )
    const wav = Buffer.from(await file.arrayBuffer())
    const seconds = wav.toString('latin1', 0, 4) === 'RIFF' ? wav.readUInt32LE(40) / wav.readUInt32LE(28) : 0
    return { ...fields, file: { bytes: wav.length, seconds } }
  } catch {
    return null
  }
}
