import { isInstalled, run } from '../programs'
import {
  fromEnvironment,
  fromGsettings,
  fromRegistry,
  fromScutil,
  type ProxySettings,
  proxyFor,
} from './proxy-settings'

const TIMEOUT_MS = 5000

/** Returns "DIRECT", "PROXY host:port" or "SOCKS host:port". A proxy script can't be run and counts as no proxy. */
export async function resolveProxy(url: string): Promise<string> {
  return proxyFor(url, fromEnvironment(process.env) ?? (await recentSettings()))
}

/** A sync sends hundreds of requests in a second, and reading the settings starts a program. */
const CACHE_MS = 1000

let recent: { settings: Promise<ProxySettings>; readAt: number } | undefined

function recentSettings(): Promise<ProxySettings> {
  const now = performance.now()
  if (!recent || now - recent.readAt > CACHE_MS) recent = { settings: systemSettings(), readAt: now }
  return recent.settings
}

async function systemSettings(): Promise<ProxySettings> {
  switch (process.platform) {
    case 'darwin':
      return fromScutil(await ask('scutil', '--proxy'))
    case 'win32': {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'
      return fromRegistry(await ask('reg.exe', 'query', key))
    }
    default:
      if (!isInstalled('gsettings')) return { exceptions: [] }
      return fromGsettings(await ask('gsettings', 'list-recursively', 'org.gnome.system.proxy'))
  }
}

async function ask(program: string, ...args: string[]): Promise<string> {
  const { output } = await run(program, args, { timeoutMs: TIMEOUT_MS })
  return output
}
