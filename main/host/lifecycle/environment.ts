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
