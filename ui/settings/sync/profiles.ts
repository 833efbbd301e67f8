// The list of WebDAV connections in the settings. Exactly one of them is the default.
import { moveLoginOutOfAddress } from '../../../base/address-login'
import type { SettingsRecord, WebdavProfile } from '../../common/types'

export const profilesOf = ({ webdav }: SettingsRecord): WebdavProfile[] =>
  Array.isArray(webdav) ? webdav : []

/** Replaces the profile with the same id, or adds the profile if there is none. */
export function withProfile(profiles: WebdavProfile[], profile: WebdavProfile): WebdavProfile[] {
  const isKnown = profiles.some(({ id }) => id === profile.id)
  const all = isKnown
    ? profiles.map((one) => (one.id === profile.id ? profile : one))
    : [...profiles, profile]
  return withOneDefault(all, profile.isDefault ? profile : undefined)
}

export const withoutProfile = (profiles: WebdavProfile[], { id }: WebdavProfile): WebdavProfile[] =>
  withOneDefault(profiles.filter((one) => one.id !== id))

/** Trims the input and moves a login out of the address, where the list would show its password. */
export function tidyProfile(draft: WebdavProfile): WebdavProfile {
  const profile = moveLoginOutOfAddress({ ...draft, url: draft.url.trim(), username: draft.username.trim() })
  const host = URL.canParse(profile.url) ? new URL(profile.url).host : ''
  return { ...profile, name: profile.name.trim() || host }
}

export const isServerAddress = (url: string) => /^https?:\/\//i.test(url) && URL.canParse(url)

function withOneDefault(
  profiles: WebdavProfile[],
  chosen = profiles.find((one) => one.isDefault) ?? profiles[0],
) {
  return profiles.map((profile) => ({ ...profile, isDefault: profile === chosen }))
}
