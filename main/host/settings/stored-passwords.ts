// The passwords in the settings are plain in memory and enciphered in the file.
import { moveLoginOutOfAddress } from '../../../base/address-login'
import { replaceProxyPassword } from '../../../base/proxy-login'
import { isRecord } from '../../../base/values'
import type { SettingsRecord } from '../../../bridge/records'
import { isProtected, protectKey, revealKey } from './stored-key'

/**
 * The settings must hold plain passwords. `protectKey` doesn't look for the mark, so a second pass
 * would encipher the enciphered text again, and one reveal would no longer give the password.
 */
export const protectPasswords = (settings: SettingsRecord) => mapPasswords(settings, protectKey)

/**
 * Accepts plain and enciphered passwords side by side, because `revealKey` returns a text without
 * the mark unchanged.
 */
export const revealPasswords = (settings: SettingsRecord) => mapPasswords(settings, revealKey)

/**
 * Collects the passwords with `mapPasswords` and drops its result, so it looks at the same ones
 * that `protectPasswords` would encipher. An empty password doesn't count, so it alone causes no
 * rewrite when the settings are loaded.
 */
export function hasPlainPassword(stored: SettingsRecord): boolean {
  const passwords: string[] = []
  mapPasswords(stored, (password) => {
    passwords.push(password)
    return password
  })
  return passwords.some((password) => password && !isProtected(password))
}

type Change = (password: string) => string

const mapPasswords = (settings: SettingsRecord, change: Change) =>
  mapProxyPasswords(mapWebdavPasswords(settings, change), change)

function mapProxyPasswords(settings: SettingsRecord, change: Change): SettingsRecord {
  if (!Array.isArray(settings.proxy?.proxy)) return settings
  const entries = settings.proxy.proxy.map((entry) =>
    typeof entry?.hostname === 'string'
      ? { ...entry, hostname: replaceProxyPassword(entry.hostname, change) }
      : entry,
  )
  return { ...settings, proxy: { ...settings.proxy, proxy: entries } }
}

function mapWebdavPasswords(settings: SettingsRecord, change: Change): SettingsRecord {
  if (!Array.isArray(settings.webdav)) return settings
  const webdav = settings.webdav.map((stored) => {
    if (!isRecord(stored)) return stored
    const profile = moveLoginOutOfAddress(stored)
    // Without a password in the profile none is added, so one that was never entered doesn't turn
    // into an enciphered "".
    return typeof profile.password === 'string' ? { ...profile, password: change(profile.password) } : profile
  })
  return { ...settings, webdav }
}
