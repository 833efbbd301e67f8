// The outside services that the host talks to. Whoever ships the application names them through the environment; it is
// read once, while the host loads.

/** The defaults lie under a name that resolves nowhere: a service that nobody has named gets no data of the user. */
const UNNAMED_SERVICE = 'sivu.invalid'

const { env } = process

export const hostedAiBaseUrl = normalizeEndpointUrl(env.SIVU_API_URL, `http://${UNNAMED_SERVICE}:3000`)

export const hostedServiceApiUrl = normalizeEndpointUrl(env.SIVU_NEW_API_URL, `https://${UNNAMED_SERVICE}`)

export const pluginListUrl = normalizeEndpointUrl(
  env.SIVU_PLUGIN_LIST_URL,
  `https://${UNNAMED_SERVICE}/plugins-list`,
)

export const defaultPluginPackageBaseUrl = `https://${UNNAMED_SERVICE}/plugins-v1`
export const pluginPackageBaseUrl = normalizeEndpointUrl(
  env.SIVU_PLUGIN_PACKAGE_BASE_URL,
  defaultPluginPackageBaseUrl,
)

/** The window asks arXiv by itself, at this address when there is one. */
export const arxivUrl = normalizeEndpointUrl(env.SIVU_ARXIV_URL, '')

/** Without an owner and a name there are no releases to look for. */
export const updateRepositoryOwner =
  env.SIVU_UPDATE_REPOSITORY_OWNER || env.SIVU_PUBLISH_REPOSITORY_OWNER || ''
export const updateRepositoryName = env.SIVU_UPDATE_REPOSITORY_NAME || env.SIVU_PUBLISH_REPOSITORY_NAME || ''

const latestRelease = `${updateRepositoryOwner}/${updateRepositoryName}/releases/latest`
const releaseApiHost = normalizeEndpointUrl(env.SIVU_UPDATE_API_URL, 'https://api.github.com')
export const releaseApiUrl = `${releaseApiHost}/repos/${latestRelease}`
export const releasePageUrl = `https://github.com/${latestRelease}`

/** True for the default of a service that nobody has named, and for any address below it. It is never contacted. */
export const isUnnamedEndpoint = (url: string): boolean =>
  URL.canParse(url) && new URL(url).hostname === UNNAMED_SERVICE

export function normalizeEndpointUrl(configured: unknown, fallback: string): string {
  const text = typeof configured === 'string' ? configured.trim() : ''
  return (text || fallback).replace(/\/+$/, '')
}
