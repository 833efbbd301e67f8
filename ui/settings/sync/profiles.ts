// The list of WebDAV connections in the settings. While it has any, exactly one is the default.
import { moveLoginOutOfAddress } from '../../../base/address-login'
import type { SettingsRecord, WebdavProfile } from '../../common/types'

export const profilesOf = ({ webdav }: SettingsRecord): WebdavProfile[] =>
  Array.isArray(webdav) ? webdav : []

/** Takes the place of the profile with its id, or else is added. */
export function withProfile(profiles: WebdavProfile[], profile: WebdavProfile): WebdavProfile[] {
  const isKnown = profiles.some(({ id }) => id === profile.id)
  const all = isKnown
    ? profiles.map((one) => (one.id === profile.id ? profile : one))
    : [...profiles, profile]
  return withOneDefault(all, profile.isDefault ? profile : undefined)
}

export const withoutProfile = (profiles: WebdavProfile[], { id }: WebdavProfile): WebdavProfile[] =>
  withOneDefault(profiles.filter((one) => one.id !== id))

/** What the user has typed, as it is tested and stored. A password inside the address would be shown in the list. */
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
