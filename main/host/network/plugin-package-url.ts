import { defaultPluginPackageBaseUrl, pluginPackageBaseUrl } from './endpoints'

/** The built-in plugin list names packages on the default server; this leads them to the one that is configured. */
export function rewritePluginPackageUrl<Link extends string | undefined>(link: Link): Link | string {
  if (!link?.toLowerCase().startsWith(defaultPluginPackageBaseUrl)) return link
  return pluginPackageBaseUrl + link.slice(defaultPluginPackageBaseUrl.length)
}
