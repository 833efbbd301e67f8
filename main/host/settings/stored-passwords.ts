// The passwords in the settings are plain in memory and enciphered in the file.
import { moveLoginOutOfAddress } from '../../../base/address-login'
import { isRecord } from '../../../base/values'
import type { SettingsRecord } from '../../../bridge/records'
import { protectKey, revealKey } from './stored-key'

export const protectPasswords = (settings: SettingsRecord) => mapPasswords(settings, protectKey)

export const revealPasswords = (settings: SettingsRecord) => mapPasswords(settings, revealKey)

function mapPasswords(settings: SettingsRecord, change: (password: string) => string): SettingsRecord {
  if (!Array.isArray(settings.webdav)) return settings
  const webdav = settings.webdav.map((stored) => {
    if (!isRecord(stored)) return stored
    const profile = moveLoginOutOfAddress(stored)
    return typeof profile.password === 'string' ? { ...profile, password: change(profile.password) } : profile
  })
  return { ...settings, webdav }
}
