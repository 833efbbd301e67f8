// Sends a question directly to a service and streams the answer.
import type { Response } from 'node-fetch'
import { CodedError, type ErrorReason } from '../../../base/errors/coded-error'
import type { StreamChatRequest } from '../../../bridge/ai'
import {
  chatCompletionText,
  fetchService,
  jsonHeaders,
  readAnswer,
  receive,
  refusalOf,
  serviceEndpoint,
  toServiceError,
} from '../../plugins'
import type { ServiceRuntime } from '../services/services'
import { type Completion, composeMessages, type RefusedForms, toCompatibleForm } from './completion'
import { earlyEndOf } from './early-end'

const TEMPERATURE = 0.7

/** Calls `onEarlyEnd` when the service says that the answer is not complete. */
export async function* streamServiceChat(
  { service, modelId }: ServiceRuntime,
  request: StreamChatRequest,
  signal: AbortSignal,
  onEarlyEnd?: (reason: ErrorReason) => void,
): AsyncGenerator<string> {
  const url = chatCompletionsUrl(service.sdkBaseURL)
  const headers = jsonHeaders(service.apiKey, 'text/event-stream')
  const send = (completion: Completion) =>
    fetchService(url, { method: 'POST', headers, body: JSON.stringify(completion), signal })
  const completion: Completion = {
    model: modelId,
    messages: composeMessages(request),
    temperature: Number.isFinite(request.temperature) ? request.temperature : TEMPERATURE,
    stream: true,
  }
  try {
    const { body } = await sendWithFallback(send, completion, `${url} ${modelId}`)
    if (!body) throw new CodedError('answerMissing', {}, { message: 'Provider stream body is empty.' })
    yield* readAnswer(receive(body), (payload) => {
      const reason = earlyEndOf(payload)
      if (reason) onEarlyEnd?.(reason)
      return chatCompletionText(payload)
    })
  } catch (error) {
    throw toServiceError(error, service)
  }
}

export function chatCompletionsUrl(baseUrl: string): string {
  const base = baseUrl.trim().replace(/\/+$/, '')
  return base.includes('/chat/completions') ? base : serviceEndpoint(base, '/chat/completions')
}

/** What models have refused since the start, by address and model. */
const refusedForms = new Map<string, RefusedForms>()

/**
 * Models differ in what they accept. A rejected request is sent again in a compatible form. It may contain whole
 * documents, so the model's next requests have this form from the beginning.
 */
async function sendWithFallback(
  send: (completion: Completion) => Promise<Response>,
  completion: Completion,
  model: string,
): Promise<Response> {
  const refused = refusedForms.get(model) ?? { temperature: false, messages: false }
  const response = await send(toCompatibleForm(completion, refused))
  if (response.ok) return response
  const body = await errorBody(response)
  if (response.status !== 400 || !/temperature|role|alternat|empty/i.test(body)) {
    throw requestError(response, body)
  }
  const second = await send(toCompatibleForm(completion, { temperature: true, messages: true }))
  if (!second.ok) throw requestError(second, await errorBody(second))
  const isTemperature = /temperature/i.test(body)
  refusedForms.set(model, {
    temperature: refused.temperature || isTemperature,
    messages: refused.messages || !isTemperature,
  })
  return second
}

const errorBody = (response: Response): Promise<string> => response.text().catch(() => '')

const requestError = ({ status, statusText, headers }: Response, text: string) =>
  refusalOf({ status, statusText, retryAfter: headers.get('retry-after') ?? undefined }, text)
