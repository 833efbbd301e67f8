// Lets an AI service create pictures.
import type { Response } from 'node-fetch'
import { firstText, isRecord } from '../../../base/values'
import { fetchService, jsonHeaders, serviceEndpoint, withoutKey } from '../../plugins'
import type { ServiceChoice } from '../storyboard/service-choice'
import type { StoryboardScene } from '../storyboard/storyboard'
import type { WebsiteContent } from '../website/website-content'
import { downloadImage, imageExtension } from './download-image'

/** Models on the user's own computer can take minutes. */
const ANSWER_TIMEOUT_MS = 5 * 60_000

const NO_IMAGE = 'Image generation response did not contain an image.'

export const buildSceneImagePrompt = (
  source: WebsiteContent,
  scene: StoryboardScene,
  stylePrompt: string,
): string =>
  [
    'Create a clean 16:9 editorial video illustration for a website-to-video scene.',
    `Source website: ${source.title || source.url}`,
    `Scene title: ${scene.title}`,
    `Scene direction: ${scene.visual}`,
    `Narration: ${scene.voiceover}`,
    `Visual style: ${stylePrompt || 'professional product explainer, crisp composition, readable negative space'}`,
    'No text, no UI labels, no logos unless implied by source context. Leave space for overlaid captions.',
  ].join('\n')

/** Returns undefined when the service returns an address without a picture. */
export async function generateSceneImage(
  { service, modelId, endpoint }: ServiceChoice,
  prompt: string,
): Promise<Uint8Array | undefined> {
  // An endpoint that ends in /v1/chat/completions/ is cut back to /v1 first, because the path for
  // pictures takes the place of the one for chat.
  const url = serviceEndpoint(endpoint.replace(/\/chat\/completions\/*$/, ''), '/images/generations')
  const apiKey = service.apiKey.trim()
  // Both attempts of sendWithFallback share this signal, so the second has only what the first
  // left of the five minutes.
  const signal = AbortSignal.timeout(ANSWER_TIMEOUT_MS)
  const send = (options: object) =>
    fetchService(url, {
      method: 'POST',
      headers: jsonHeaders(apiKey),
      body: JSON.stringify({ model: modelId, prompt, n: 1, ...options }),
      signal,
    })
  try {
    const image = parseImageGenerationResponse(await (await sendWithFallback(send)).json())
    if (!('url' in image)) return image.bytes
    return (await downloadImage(image.url))?.bytes // Without the key, which only the service may get.
  } catch (error) {
    // The signal is asked instead of the error, because an aborted request can surface as
    // different errors.
    if (signal.aborted) throw new Error('The image service did not answer in time.', { cause: error })
    // The message can contain the service's whole answer, and callers log it and return it to be
    // shown.
    throw withoutKey(error, apiKey)
  }
}

/**
 * Repeats a rejected request with other options, because models accept different ones. A rejected one costs nothing.
 */
async function sendWithFallback(send: (options: object) => Promise<Response>): Promise<Response> {
  const response = await send({ size: '1792x1024', response_format: 'b64_json' })
  if (response.ok) return response
  // A body can be read only once, so its text is kept for both the test and the error.
  const body = await errorBody(response)
  // Only a 400 that mentions one of the two options is worth another attempt. A 401, or a 400
  // about the prompt, ends here.
  if (response.status !== 400 || !/response_format|size/i.test(body)) throw requestError(response, body)
  // Without response_format the service picks the form of its answer, which is why the parser
  // accepts data as well as addresses.
  const second = await send({ size: '1536x1024' })
  if (!second.ok) throw requestError(second, await errorBody(second))
  return second
}

/**
 * An unreadable body becomes empty text, and requestError then shows the status text.
 */
const errorBody = (response: Response): Promise<string> => response.text().catch(() => '')

const requestError = ({ status, statusText }: Response, body: string) =>
  new Error(`Image generation failed (${status}): ${body || statusText}`)

/** Services use different fields for the picture, and return it as data, as a data URL or as an address. */
export function parseImageGenerationResponse(reply: unknown): { bytes: Uint8Array } | { url: string } {
  // A reply that isn't an object becomes an empty record, so it ends in the same error as one
  // without a picture.
  const whole = isRecord(reply) ? reply : {}
  // An empty list leaves no first entry, and then only the fields beside the list count.
  const [first] = Array.isArray(whole.data) ? whole.data : [whole]
  const item = isRecord(first) ? first : {}
  const data = firstText(item.b64_json, item.base64, item.image_base64, whole.b64_json, whole.base64)
  if (data) {
    // Base64 has no commas, so this cuts off the head of a data URL. Without a comma lastIndexOf
    // gives -1, the slice starts at 0 and the text stays whole.
    const bytes = Buffer.from(data.slice(data.lastIndexOf(',') + 1), 'base64')
    // Buffer.from skips invalid characters instead of throwing, so only the signature shows
    // whether this was a picture.
    if (!imageExtension(bytes)) throw new Error(NO_IMAGE)
    return { bytes }
  }
  const url = firstText(item.url, item.image_url, whole.url, whole.image_url)
  // A relative address has no known base here, so it counts as no picture.
  if (!url || !/^https?:\/\//i.test(url)) throw new Error(NO_IMAGE)
  return { url }
}
