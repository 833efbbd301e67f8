// Answers requests about the application itself: version, problem reports, logs, links, usage events.

import { release, type } from 'node:os'
import { isSafeLink } from '../../../base/safe-link'
import type { OpenRecord } from '../../../bridge/records'
import type { GraphicsCard } from '../../platform'
import { arxivUrl } from '../network/endpoints'
import type { RequestGroup } from '../requests'
import { appLogger } from './logger'
import { application, getMachineId } from './system'
import { setGraphicsCards, systemContext } from './system-context'
import {
  captureTelemetry,
  fetchGeoLocation,
  identifyTelemetryUser,
  isTelemetryEnabled,
  startTelemetry,
} from './telemetry'

/**
 * Starts the telemetry and the query for graphics cards once per call; the returned handlers share
 * the results through this closure.
 */
export const appInfoRequests: RequestGroup = ({ platform }) => {
  // Stays empty until the location has arrived, so earlier events are sent without an address.
  let ip = ''
  if (startTelemetry()) {
    fetchGeoLocation().then(async (location) => {
      ip = location.ip
      identifyTelemetryUser(await getMachineId(), location)
    })
  }

  // A failure turns into an empty list, so the vendor is then an empty text and neither user of
  // this promise has to handle an error.
  const graphicsCards = platform.graphicsCards().catch((error) => {
    appLogger.warn('The graphics cards are unknown:', error)
    return []
  })
  graphicsCards.then(setGraphicsCards)

  // Callers check isTelemetryEnabled first, which spares collecting these facts for nothing.
  const track = async (event: string, properties: OpenRecord) => {
    const facts = {
      ip,
      UserAgent: await platform.userAgent(),
      'Operating System': `${type()} ${release()}`,
      'Client Version': application.version,
      Timestamp: new Date().toISOString(),
    }
    // The given properties come last, so a page can replace any of the facts, such as "Client
    // Version".
    captureTelemetry(event, await getMachineId(), { ...facts, ...properties })
  }

  return {
    'get-graphics-card': async () => graphicsVendor(await graphicsCards),
    'get-arxiv-url': () => arxivUrl,
    'get-machine-id': getMachineId,
    'app.getCurrentVersion': () => {
      console.log('version', application.version)
      return application.version
    },
    'app.reportBug': (report) => appLogger.error(report.type, { ...report, ...systemContext() }),
    'app.exportLogs': async (target) => {
      // Loaded only when logs are exported.
      const { exportLogs } = await import('./export-logs')
      return exportLogs(target)
    },
    openExternal: async (url) => {
      // The error goes back to the caller, and the shell never sees a rejected link.
      if (!isSafeLink(url)) throw new Error(`No link that may be opened outside: ${url}`)
      await platform.shell.open(url)
    },
    'app.pageTrack': async (page = '', properties) => {
      if (!isTelemetryEnabled()) return
      console.log('page-track', page, properties)
      const event = page ? `Page Viewed - ${page}` : 'Page Viewed'
      await track(event, { page_name: page, 'Page Name': page, ...properties })
    },
    'app.actionTrack': async (event, properties) => {
      if (!isTelemetryEnabled()) return
      console.log('Action Track', event, properties)
      await track(event, properties ?? {})
    },
  }
}

/**
 * Searches the JSON of all cards, model names included, in upper case. Apple is tested first, so
 * an Apple and an NVIDIA card together give "Apple"; no cards give an empty text.
 */
export function graphicsVendor(cards: readonly GraphicsCard[]): string {
  const text = JSON.stringify(cards).toUpperCase()
  if (text.includes('APPLE')) return 'Apple'
  return text.includes('NVIDIA') ? 'NVIDIA' : ''
}
