// Sends usage events. Without a key nothing is sent, and the machine's location isn't looked up.
import { messageOf } from '../../../base/values'
import type { OpenRecord } from '../../../bridge/records'
import { fetchOutside } from '../network/outside'
import { isPackagedApp } from '../paths'
import { hostSettings } from '../settings/host-settings'
import { appLogger } from './logger'

const DEFAULT_ENDPOINT = 'https://us.i.posthog.com'
const REQUEST_TIMEOUT_MS = 10_000

class TelemetryClient {
  /**
   * The requests still under way. Each removes itself when it ends, and `shutdown` waits for those
   * that remain.
   */
  readonly #sending = new Set<Promise<void>>()

  constructor(
    private readonly key: string,
    private readonly endpoint: string,
  ) {}

  identify(distinctId: string, properties: OpenRecord) {
    // An ordinary event whose `$set` carries the user's properties, so it is tracked and sent like
    // the others.
    this.capture('$identify', distinctId, { $set: properties })
  }

  capture(event: string, distinctId: string, properties: OpenRecord) {
    // The time is taken before the request starts, so a slow network doesn't shift it.
    const entry = { event, distinct_id: distinctId, properties, timestamp: new Date().toISOString() }
    // Callers don't wait for the request, so its failure has to be handled here. It becomes a
    // warning, after which the entry still leaves the set and `shutdown` doesn't fail because of
    // it.
    const sending = this.#send(entry).catch((error) =>
      appLogger.warn('[Telemetry][not-sent]', event, error.name),
    )
    this.#sending.add(sending)
    sending.then(() => this.#sending.delete(sending))
  }

  /** Waits until the pending events are sent, but no longer than `limitMs`. */
  async shutdown(limitMs: number) {
    let timer: NodeJS.Timeout | undefined
    const limit = new Promise((done) => {
      timer = setTimeout(done, limitMs)
    })
    // Takes the requests pending at this moment; with none, it ends at once. Reaching the limit
    // only ends the wait and doesn't abort the requests.
    await Promise.race([Promise.all(this.#sending), limit])
    // A timer left running would keep the process alive until the limit.
    clearTimeout(timer)
  }

  async #send(entry: OpenRecord) {
    await fetchOutside(`${this.endpoint.replace(/\/+$/, '')}/batch/`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ api_key: this.key, batch: [entry] }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    })
  }
}

let telemetryClient: TelemetryClient | undefined

/** Takes the key and the address from the environment. Returns false when there is no key, so that nothing is sent. */
export function startTelemetry(): boolean {
  const { POSTHOG_API_KEY: key, POSTHOG_HOST: endpoint } = process.env
  if (!key) {
    appLogger.warn('PostHog analytics disabled: missing POSTHOG_API_KEY')
    return false
  }
  // A repeated call keeps the first client and its pending events. An empty POSTHOG_HOST counts as
  // unset, hence `||`.
  telemetryClient ??= new TelemetryClient(key, endpoint || DEFAULT_ENDPOINT)
  appLogger.info('PostHog analytics initialized')
  return true
}

export async function stopTelemetry(limitMs: number) {
  // The client is detached before the wait, so events captured meanwhile are skipped, and a second
  // call has nothing to wait for.
  const client = telemetryClient
  telemetryClient = undefined
  await client?.shutdown(limitMs)
}

/**
 * Neither `startTelemetry` nor `captureTelemetry` asks this; it is left to their callers.
 */
export const isTelemetryEnabled = () => isPackagedApp || process.env.ENABLE_ANALYTICS_IN_DEV === '1'

export const identifyTelemetryUser = (distinctId: string, properties: OpenRecord) =>
  telemetryClient?.identify(distinctId, properties)

export function captureTelemetry(event: string, distinctId: string, properties: OpenRecord) {
  const what = { event, distinctId, properties }
  // Printed without a client as well, so events can be followed on the console when none are sent.
  console.log(`[Telemetry][${telemetryClient ? 'capture' : 'skip-no-client'}]`, what)
  telemetryClient?.capture(event, distinctId, properties)
}

export interface GeoLocation extends OpenRecord {
  ip: string
  region: string
  country: string
  city: string
  timezone: string
}

/**
 * Returned as this same object whenever there is no location, so callers must not change it.
 */
const UNKNOWN_LOCATION: GeoLocation = { ip: '', region: '', country: '', city: '', timezone: '' }

/** Returns the machine's approximate location from the configured service, or empty texts when that fails. */
export async function fetchGeoLocation(url = hostSettings().geolocationUrl): Promise<GeoLocation> {
  if (!url) return UNKNOWN_LOCATION
  try {
    const response = await fetchOutside(url, { signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) })
    const answer = (await response.json()) as OpenRecord
    // A missing field or one of another type becomes "". If the whole answer is null, the lookup
    // throws and the catch below returns the unknown location.
    const text = (key: string) => (typeof answer[key] === 'string' ? answer[key] : '')
    return {
      ip: text('ip'),
      region: text('region'),
      country: text('country_name'),
      city: text('city'),
      timezone: text('timezone'),
    }
  } catch (error) {
    appLogger.error('Failed to get user location info:', messageOf(error))
    return UNKNOWN_LOCATION
  }
}
