import { hostSettings } from '../settings/host-settings'

/** Sets the environment variables that plugins and child processes expect. */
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

/** Windows 7, which is release 6.1, has graphics drivers that crash the browser. Linux has a release 6.1 too. */
export const canUseGpu = (system: NodeJS.Platform, release: string): boolean =>
  !(system === 'win32' && release.startsWith('6.1'))
