import { hostSettings } from '../settings/host-settings'

/** What plugins and child processes find in their environment. */
export function setProcessEnvironment() {
  const { analyticsKey, analyticsUrl } = hostSettings()
  Object.assign(process.env, {
    POSTHOG_API_KEY: analyticsKey,
    POSTHOG_HOST: analyticsUrl,
    ENABLE_ANALYTICS_IN_DEV: '1',
    WORD_LEN: '1',
    TRY_TIMES: '3',
  })
}

/** Release 6.1 of Windows is Windows 7, whose graphics drivers fail the browser. Linux has releases of that number too. */
export const canUseGpu = (system: NodeJS.Platform, release: string): boolean =>
  !(system === 'win32' && release.startsWith('6.1'))
