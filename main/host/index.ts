// The functions and types that other areas of the host may import.

export { isLoopback } from '../../base/loopback'
export {
  readProcessOutput,
  runProcess,
  startProcess,
} from '../platform'
export {
  defaultServices,
  isDefaultService,
  OLLAMA,
  OLLAMA_URL,
} from './ai-services/default-services'
export * from './ai-services/models'
export { normalizeService, serviceIdOfPlugin, slugifyServiceId } from './ai-services/normalize-service'
export * from './ai-services/service-file'
export { appInfoRequests } from './diagnostics/app-info'
export { appLogger } from './diagnostics/logger'
export { findSecrets, redactSecrets } from './diagnostics/redact'
export { application } from './diagnostics/system'
export { systemContext } from './diagnostics/system-context'
export { dialogRequests } from './dialog-requests'
export { ffmpeg, ffmpegPath, ffprobePath } from './ffmpeg'
export { inSlices } from './in-slices'
export { openWin, windowRequests } from './lifecycle/child-window'
export { createDefaultWorkspace, storeLastGood, takeWorkspaceListRepair } from './lifecycle/folders'
export { onShutdown } from './lifecycle/shutdown'
export * from './network/endpoints'
export { hostedModelRequests } from './network/hosted-models'
export { directAgent } from './network/http'
export { fetchOutside } from './network/outside'
export { rewritePluginPackageUrl } from './network/plugin-package-url'
export {
  getCustomProxyAddress,
  getSystemProxyConfig,
  type ProxyAgent,
  proxyRequests,
  resolveProxyAgent,
  type SystemProxy,
} from './network/proxy'
export { downloadRemoteFile, fetchInto, fetchRemoteJson, HttpStatusError } from './network/remote-file'
export { staticServerRequests, stopStaticServer } from './network/static-server'
export { openPath } from './open-path'
export * from './paths'
export { PluginError, type PluginErrorCode } from './plugin-error'
export { notify, push } from './push'
export type { GroupContext, Handler, Handlers, RequestGroup } from './requests'
export { decryptText, encryptText, readEncryptedJson, writeEncryptedJson } from './settings/encrypted-json'
export { hostSettings } from './settings/host-settings'
export { readEncryptedPluginConfig, writeEncryptedPluginConfig } from './settings/plugin-config'
export { settingRequests } from './settings/setting-requests'
export {
  defaultSettings,
  parseSettings,
  readSetting,
  replaceSettings,
  storeSetting,
  storeSettings,
} from './settings/settings'
export { isProtected, protectKey, revealKey } from './settings/stored-key'
export { protectPasswords } from './settings/stored-passwords'
export {
  extractArchive,
  extractForeignZip,
  packWith7z,
  readFrom7z,
  sevenZipPath,
  unzipWith7z,
  wouldFillDisk,
} from './seven-zip'
export { findCachedRecord, loadCachedJson, readCachedJson } from './store/cached-json'
export { ifMissing, isAmbiguous, refreshSize, stampOfFile } from './store/file-stamp'
export { foldName } from './store/fold-name'
export * from './store/inside'
export * from './store/json-file'
export { jsonSlices, parseJson } from './store/json-text'
export { type Move, moveAllOrNone } from './store/pending-moves'
export { isUnplacedFile, placeFile, syncFolder } from './store/place-file'
export { readTextFile } from './text-file'
export { hostText } from './texts'
export { getTranslateWindow, registerTranslateWindowHandlers } from './translate-window'
export { setupAutoUpdater } from './updater/update-requests'
export { forgetUsedLibrary, isUsedLibrary, noteUsedLibrary } from './used-libraries'
export { createUuid } from './uuid'
export { webViewRequests } from './web-views'
export { readWorkspaceRecords } from './workspace-records'
