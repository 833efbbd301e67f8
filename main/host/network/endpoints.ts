// The addresses of the outside services that the host uses. A distributor of the application sets them through
// environment variables, which are read once, while the host loads.

/**
 * The default addresses have a host name that never resolves, so that no data goes to a service that isn't configured.
 */
const UNCONFIGURED_HOST = 'sivu.invalid'

const { env } = process

export const hostedAiBaseUrl = normalizeEndpointUrl(env.SIVU_API_URL, `http://${UNCONFIGURED_HOST}:3000`)

export const hostedServiceApiUrl = normalizeEndpointUrl(env.SIVU_NEW_API_URL, `https://${UNCONFIGURED_HOST}`)

export const pluginListUrl = normalizeEndpointUrl(
  env.SIVU_PLUGIN_LIST_URL,
  `https://${UNCONFIGURED_HOST}/plugins-list`,
)

export const defaultPluginPackageBaseUrl = `https://${UNCONFIGURED_HOST}/plugins-v1`
export const pluginPackageBaseUrl = normalizeEndpointUrl(
  env.SIVU_PLUGIN_PACKAGE_BASE_URL,
  defaultPluginPackageBaseUrl,
)

/** The window uses this address instead of arXiv's own, unless it is empty. */
export const arxivUrl = normalizeEndpointUrl(env.SIVU_ARXIV_URL, '')

/** Without an owner and a name, the application doesn't look for updates. */
export const updateRepositoryOwner =
  env.SIVU_UPDATE_REPOSITORY_OWNER || env.SIVU_PUBLISH_REPOSITORY_OWNER || ''
export const updateRepositoryName = env.SIVU_UPDATE_REPOSITORY_NAME || env.SIVU_PUBLISH_REPOSITORY_NAME || ''

const latestRelease = `${updateRepositoryOwner}/${updateRepositoryName}/releases/latest`
const releaseApiHost = normalizeEndpointUrl(env.SIVU_UPDATE_API_URL, 'https://api.github.com')
export const releaseApiUrl = `${releaseApiHost}/repos/${latestRelease}`
export const releasePageUrl = `https://github.com/${latestRelease}`

/** Returns true for addresses that belong to no configured service. They are never contacted. */
export const isUnconfiguredEndpoint = (url: string): boolean =>
  URL.canParse(url) && new URL(url).hostname === UNCONFIGURED_HOST

export function normalizeEndpointUrl(configured: unknown, fallback: string): string {
  const text = typeof configured === 'string' ? configured.trim() : ''
  return (text || fallback).replace(/\/+$/, '')
}
