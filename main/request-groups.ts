// The handlers for all requests of the window, grouped by area. A new feature adds its group here. The groups register in
// this order; the last one also starts the usage events, if they are turned on.
import { agentRequests, aiServices, chatRequests } from './agent'
import {
  appInfoRequests,
  dialogRequests,
  hostedModelRequests,
  proxyRequests,
  type RequestGroup,
  registerTranslateWindowHandlers,
  settingRequests,
  setupAutoUpdater,
  staticServerRequests,
  webViewRequests,
  windowRequests,
} from './host'
import { libraryRequests, registerSyncHandlers, workspaceRequests } from './library'
import { mediaExportRequests } from './media-export'
import { ocrRequests } from './ocr'
import { pluginRequests, translationRequests } from './plugins'
import { registerHyperframesHandlers } from './video-projects'

export const requestGroups: readonly RequestGroup[] = [
  registerTranslateWindowHandlers,
  registerHyperframesHandlers,
  windowRequests,
  webViewRequests,
  staticServerRequests,
  dialogRequests,
  settingRequests,
  proxyRequests,
  hostedModelRequests,
  pluginRequests(aiServices),
  agentRequests,
  ocrRequests,
  libraryRequests,
  workspaceRequests,
  mediaExportRequests,
  registerSyncHandlers,
  setupAutoUpdater,
  appInfoRequests,
]

/**
 * These groups are registered for each window, because they push to the window that sent the request, and cancel its
 * requests when it closes.
 */
export const perWindowGroups: readonly RequestGroup[] = [chatRequests, translationRequests, webViewRequests]
