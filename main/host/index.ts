// What the other areas of the host use of this one.
export { appInfoRequests } from './app-info'
export { getChildWindow, openWin, windowRequests } from './child-window'
export { cutText, cutTextFromEnd } from './cut-text'
export { dialogRequests } from './dialog-requests'
export { decryptText, encryptText } from './encrypted-json'
export * from './endpoints'
export { createDefaultWorkspace } from './folders'
export { hostedModelRequests } from './hosted-models'
export { fetchWithAgent } from './http'
export { appLogger } from './logger'
export * from './paths'
export { readEncryptedPluginConfig, writeEncryptedPluginConfig } from './plugin-config'
export { PluginError, type PluginErrorCode } from './plugin-error'
export { rewritePluginPackageUrl } from './plugin-package-url'
export {
  getProxyAgent,
  getSystemProxyConfig,
  type ProxyAgent,
  proxyRequests,
  resolveProxyAgent,
  type SystemProxy,
} from './proxy'
export { notify, push } from './push'
export { redactSecrets } from './redact'
export { normalizeRequestError } from './request-error'
export type { GroupContext, Handler, Handlers, RequestGroup } from './requests'
export { settingRequests } from './setting-requests'
export { readSetting, storeSetting } from './settings'
export { packWith7z, sevenZipPath, type UnzipProgress, unzipWith7z } from './seven-zip'
export { staticServerRequests, stopStaticServer } from './static-server'
export * from './store/inside'
export * from './store/json-file'
export { jsonSlices } from './store/json-text'
export { readKeptJson, updateKeptJson } from './store/kept-json'
export { placeFile } from './store/place-file'
export { application } from './system'
export { systemContext } from './system-context'
export { createUuid } from './uuid'
