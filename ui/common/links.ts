// Addresses on the maker's web site, in the user's language.
import { interfaceLanguages, toInterfaceLanguage } from '../../base/interface-languages'

/** Stands for the web site in builds without one. The address resolves nowhere. */
export const DEFAULT_SIVU_WEB_URL = 'https://sivu.invalid'

export const SIVU_WEB_URL = normalizeSivuWebUrl(import.meta.env.VITE_SIVU_WEB_URL)

/** Whether this build has a web site. Without one, no screen may link to it. */
export const hasWebSite = SIVU_WEB_URL !== DEFAULT_SIVU_WEB_URL

export const links = {
  website: SIVU_WEB_URL,
  feedback: buildSivuWebUrl(SIVU_WEB_URL, '/feedback'),
}

/** Opens the address in the system's browser, where the host opens all new windows of the page. */
export function openLink(key: string, language?: string) {
  window.open(getLink(key, language))
}

export function getLink(key: string, language?: string): string {
  const link = links[key as keyof typeof links] ?? ''
  const code = language ? (language === 'zh' ? 'zh' : 'en') : ''
  const address = link.replaceAll('{lang}', code)
  return address && withSivuWebLocale(address, language)
}

export const buildLocalizedSivuWebUrl = (base: string, path = '', language?: string) =>
  withSivuWebLocale(buildSivuWebUrl(base, path), language)

export function withSivuWebLocale(address: string, language?: string): string {
  const url = new URL(address)
  url.searchParams.set('locale', normalizeSivuWebLocale(language))
  return url.href
}

export function normalizeSivuWebLocale(language?: string): string {
  return interfaceLanguages[toInterfaceLanguage(language)].locale
}

export function normalizeSivuWebUrl(address?: string): string {
  return normalizeSivuServiceUrl(address, DEFAULT_SIVU_WEB_URL)
}

export function buildSivuWebUrl(base?: string, path?: string): string {
  return buildSivuServiceUrl(base, path)
}

export function normalizeSivuServiceUrl(address?: string, fallback = DEFAULT_SIVU_WEB_URL): string {
  return (address?.trim() || fallback).replace(/\/+$/, '')
}

export function buildSivuServiceUrl(base?: string, path = ''): string {
  const start = normalizeSivuServiceUrl(base)
  const rest = path.trim()
  if (!rest) return start
  if (/^https?:\/\//i.test(rest)) return rest
  return rest.startsWith('/') ? start + rest : `${start}/${rest}`
}
