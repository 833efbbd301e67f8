import { defaultPluginPackageBaseUrl, pluginPackageBaseUrl } from './endpoints'

/** Replaces the default server, which the built-in plugin list has in its links, by the configured one. */
export function rewritePluginPackageUrl<Link extends string | undefined>(link: Link): Link | string {
  if (!link?.toLowerCase().startsWith(defaultPluginPackageBaseUrl)) return link
  return pluginPackageBaseUrl + link.slice(defaultPluginPackageBaseUrl.length)
}
