// Speech models that run at one of the user's AI services. The screen's `ServiceModelList` stores them.
import { z } from 'zod'
import { shorten } from '../../base/cut-text'
import { reasonOf } from '../../base/errors/coded-error'
import { parseJsonOrUndefined } from '../../base/extract-json'
import type { PluginContext } from '../../base/plugin/context'
import type { ServiceRefusal, ServiceRequestInit } from '../../base/plugin/host-tools'
import { retryWhile } from '../../base/rate-limit'
import { isRecord, messageOf, textOf } from '../../base/values'
import { EngineError } from './errors'
import type { Job } from './jobs'
import { optionalText } from './options'

/**
 * Limits only the words taken from the service's reply. The status is put before them afterwards,
 * so a reason can be a little longer.
 */
const MAX_REASON_CHARS = 300

/**
 * Both ids must be non-empty, because together they form the model's `id`, by which callers choose
 * it.
 */
const entrySchema = z.object({
  serviceId: z.string().min(1),
  modelId: z.string().min(1),
  voice: optionalText,
})

export type ServiceModelEntry = z.infer<typeof entrySchema>

export interface ServiceModel extends ServiceModelEntry {
  id: string
  name: string
  serviceName: string
  /** "not-downloaded" means that the model's service was removed or has no key. */
  status: 'downloaded' | 'not-downloaded'
}

export const listServices = (context: PluginContext) => context.aiServices.list()

/**
 * Turns the stored entries into models and keeps their order, on which callers rely when they take
 * the first one that suits. An entry whose service is gone stays in the list as "not-downloaded"
 * and shows the service's id in place of its name, so that a later error can still say which
 * service is meant. For example, the service `test` with the model `tts` gets the id
 * `service:test:tts`.
 */
export async function listServiceModels(context: PluginContext): Promise<ServiceModel[]> {
  const stored = Array.isArray(context.serviceModels) ? context.serviceModels : []
  // `data` is undefined for an entry that doesn't match the schema. The empty array then makes
  // `flatMap` drop it, so one broken entry doesn't hide the others.
  const entries = stored.flatMap((entry) => entrySchema.safeParse(entry).data ?? [])
  const services = entries.length ? await listServices(context) : []
  return entries.map((entry) => {
    const service = services.find(({ id }) => id === entry.serviceId)
    const serviceName = service?.name ?? entry.serviceId
    return {
      ...entry,
      id: `service:${entry.serviceId}:${entry.modelId}`,
      name: `${entry.modelId} (${serviceName})`,
      serviceName,
      status: service ? 'downloaded' : 'not-downloaded',
    }
  })
}

/**
 * Returns the response, even if its status is an error. After a short wait the request is repeated if the service is busy
 * or the connection has failed.
 */
export async function postToService(
  { context, signal }: Job,
  model: ServiceModel,
  path: `/${string}`,
  init: Pick<ServiceRequestInit, 'headers' | 'body'>,
): Promise<Response> {
  // Stands outside `post`, so a service that isn't set up fails at once and isn't asked again.
  if (model.status !== 'downloaded') throw new EngineError(texts.notSetUp(model.serviceName))
  const post = async () => {
    const response = await context.aiServices
      .fetch(model.serviceId, path, { ...init, method: 'POST', signal })
      .catch((error) => {
        // An abort rejects the request too. Without this line it would be reported as a service
        // that can't be reached.
        signal.throwIfAborted()
        throw new EngineError(texts.unreachable(model.serviceName, messageOf(error)), { cause: error })
      })
    const { status, headers } = response
    // A final refusal such as 401 or 404 goes back to the caller, who may want to read its body. A
    // temporary one is thrown instead, because `retryWhile` judges errors with `isTemporary`.
    if (!isTemporary({ status })) return response
    const retryAfter = headers.get('retry-after') ?? undefined
    // `isTemporary` reads `status` from the thrown error, so without this assignment a 503 would
    // be judged by its reason code instead.
    throw Object.assign(serviceFailure(model, status, await response.text()), { status, retryAfter })
  }
  return retryWhile(isTemporary, post, signal)
}

/** Codes of a network that is down for the moment. A wrong address and a server that isn't running have others. */
const NETWORK_FAILURE = /\b(?:EAI_AGAIN|EHOSTUNREACH|ENETUNREACH|ETIMEDOUT)\b/

/**
 * Judges a bare status as well as a thrown error. A status decides alone if there is one: 408, 429
 * and 503 are temporary, 402 and 404 are final. Only without a status does the reason's code
 * count.
 */
function isTemporary(refusal: Partial<ServiceRefusal>): boolean {
  const { status } = refusal
  if (status !== undefined) return status === 408 || status === 429 || status >= 500
  const reason = reasonOf(refusal)
  // The code is searched for within the detail text: ETIMEDOUT makes the request worth repeating,
  // while ECONNREFUSED or ENOTFOUND ends it.
  if (reason?.code === 'serviceUnreachable') return NETWORK_FAILURE.test(reason.values.detail)
  return !reason || reason.code === 'answerBrokenOff' // A reply can break off without a known reason.
}

/** For a reply without the expected result, even if its status is 200. The error quotes the service's own message. */
export function serviceFailure({ serviceName }: ServiceModel, status: number, body: string): EngineError {
  // Line breaks and runs of spaces shrink to one space before the cut, so they don't use up the
  // permitted length.
  const words = shorten(errorMessageIn(body).replace(/\s+/g, ' ').trim(), MAX_REASON_CHARS)
  // A status below 300 would only confuse beside an error message, so it is left out unless there
  // is nothing else to show. 401 with "Bad key" gives "401: Bad key", 200 with "quota used up"
  // gives "quota used up", and 200 with an empty body gives "200".
  const reason = [status >= 300 && status, words].filter(Boolean).join(': ') || String(status)
  const text = { 401: texts.keyRefused, 413: texts.tooLarge }[status] ?? texts.failed
  return new EngineError(text(serviceName, reason))
}

/**
 * Takes the first non-empty text among `error.message` or `error` itself, `message` and `detail`.
 * An object with none of them is quoted as it came.
 */
function errorMessageIn(body: string): string {
  const reply = parseJsonOrUndefined(body)
  // Here the reply may be a gateway's HTML page or even audio. Tags, control characters and
  // undecodable bytes become spaces, which the caller then collapses: `<h1>Bad gateway</h1>` ends
  // up as "Bad gateway".
  if (!isRecord(reply)) return body.replace(/<[^<>]*>|[\p{Cc}\uFFFD]/gu, ' ')
  const { error, message, detail } = reply
  return textOf(isRecord(error) ? error.message : error) || textOf(message) || textOf(detail) || body
}

/**
 * `keyRefused`, `tooLarge` and `failed` must keep the same parameters, because `serviceFailure`
 * picks one of them by status and calls it without knowing which.
 */
const texts = {
  notSetUp: (service: string) => ({
    en: `The service "${service}" isn't set up; enter its address and key in the settings.`,
    zh: `服务“${service}”尚未配置，请在设置中填写它的地址和密钥。`,
    zh_tw: `服務「${service}」尚未設定，請在設定中填寫它的位址和金鑰。`,
    ja: `サービス「${service}」は未設定です。設定でアドレスとキーを入力してください。`,
  }),
  unreachable: (service: string, reason: string) => ({
    en: `"${service}" can't be reached (${reason}); check its address and your connection.`,
    zh: `无法连接“${service}”（${reason}），请检查它的地址和网络连接。`,
    zh_tw: `無法連線到「${service}」（${reason}），請檢查它的位址和網路連線。`,
    ja: `「${service}」に接続できません（${reason}）。アドレスとネットワーク接続を確認してください。`,
  }),
  keyRefused: (service: string, reason: string) => ({
    en: `"${service}" refused the key (${reason}); check it in the settings.`,
    zh: `“${service}”拒绝了密钥（${reason}），请在设置中检查密钥。`,
    zh_tw: `「${service}」拒絕了金鑰（${reason}），請在設定中檢查金鑰。`,
    ja: `「${service}」がキーを拒否しました（${reason}）。設定でキーを確認してください。`,
  }),
  tooLarge: (service: string, reason: string) => ({
    en: `"${service}" accepts no upload of this size (${reason}); raise the limit of its gateway or choose another service.`,
    zh: `“${service}”不接受这么大的上传内容（${reason}），请提高其网关的上限或改用其他服务。`,
    zh_tw: `「${service}」不接受這麼大的上傳內容（${reason}），請提高其閘道的上限或改用其他服務。`,
    ja: `「${service}」はこのサイズのアップロードを受け付けません（${reason}）。ゲートウェイの上限を上げるか、別のサービスを選んでください。`,
  }),
  failed: (service: string, reason: string) => ({
    en: `"${service}" gave no usable reply (${reason}); check the model's name or try again later.`,
    zh: `“${service}”没有返回可用的结果（${reason}），请检查模型名称或稍后重试。`,
    zh_tw: `「${service}」沒有傳回可用的結果（${reason}），請檢查模型名稱或稍後再試。`,
    ja: `「${service}」から有効な応答がありません（${reason}）。モデル名を確認するか、しばらくしてからお試しください。`,
  }),
}
