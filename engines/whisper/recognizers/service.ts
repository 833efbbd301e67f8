/*
 * Turns pieces of sound into timed phrases through a transcription service. `recognize` gets the
 * reply for a piece through `payOnce`, with `request` as the way to fetch it. The reply format and
 * the longest piece outlive the single call, so what one reply shows about the service applies to
 * the pieces after it.
 */
import { z } from 'zod'
import { parseJsonOrUndefined } from '../../../base/extract-json'
import type { ServiceRefusal } from '../../../base/plugin/host-tools'
import { wavHeader } from '../../common/audio/wav'
import type { Job } from '../../common/jobs'
import { payOnce } from '../../common/paid-replies'
import { postToService, type ServiceModel, serviceFailure } from '../../common/service-models'
import { BYTES_PER_MS, type Recognizer, SAMPLE_RATE_HZ, SHORT_PIECE_MS } from './recognizer'

/** 19 MB as WAV. Services accept 25 MB. A gateway before them may accept only 1 MB, into which a short piece fits. */
const LONG_PIECE_MS = 600_000

/**
 * The order matters: if a reply has both fields, the first schema matches and zod drops `text`, so
 * `'text' in reply` means that there are no times. An empty list of segments falls through to
 * `text`.
 */
const replySchema = z.union([
  z.object({ segments: z.array(z.object({ start: z.number(), end: z.number(), text: z.string() })).min(1) }),
  z.object({ text: z.string() }),
])

/**
 * Starts with short pieces, whose limits can serve as times. Sends long ones once the service has returned times, unless
 * it refuses their size.
 */
export function serviceRecognizer(job: Job, model: ServiceModel, language?: string): Recognizer {
  let format = 'verbose_json'
  let longPieceMs = LONG_PIECE_MS

  function send(samples: Buffer<ArrayBuffer>) {
    const body = new FormData()
    body.set('model', model.modelId)
    body.set('response_format', format)
    if (language) body.set('language', language)
    const wav = new Blob([wavHeader(SAMPLE_RATE_HZ, samples.length), samples], { type: 'audio/wav' })
    body.set('file', wav, 'audio.wav')
    return postToService(job, model, '/audio/transcriptions', { body })
  }

  async function request(samples: Buffer<ArrayBuffer>, mayRefuseFormat: boolean) {
    let response = await send(samples)
    // Later pieces keep the plain format, so the refused request isn't repeated for each of them.
    if (response.status === 400 && mayRefuseFormat && format !== 'json') {
      format = 'json'
      response = await send(samples)
    }
    const body = await response.text()
    const isUsable = response.ok && replySchema.safeParse(parseJsonOrUndefined(body)).success
    if (!isUsable)
      throw Object.assign(serviceFailure(model, response.status, body), { status: response.status })
    return Buffer.from(body)
  }

  return {
    unit: 'phrase',
    maxPieceMs: SHORT_PIECE_MS,
    async recognize(samples) {
      const body = await payOnce(job, [model.id, language ?? '', samples], () =>
        request(samples, this.maxPieceMs === SHORT_PIECE_MS),
      ).catch((error: Partial<ServiceRefusal>) => {
        // A short piece has at most 30,000 ms * 32 bytes = 960,000 bytes. If even that is too
        // large, the error is passed on.
        const isShort = samples.length <= SHORT_PIECE_MS * BYTES_PER_MS
        if (error.status !== 413 || isShort) throw error
      })
      if (!body) {
        // Both are lowered, or else the next reply with times would raise the limit to ten minutes
        // again.
        this.maxPieceMs = longPieceMs = SHORT_PIECE_MS
        return undefined
      }
      const reply = replySchema.parse(JSON.parse(String(body)))
      if ('text' in reply) return [{ from: 0, to: samples.length / BYTES_PER_MS, text: reply.text }]
      this.maxPieceMs = longPieceMs
      return reply.segments.map(({ start, end, text }) => ({ from: start * 1000, to: end * 1000, text }))
    },
  }
}
