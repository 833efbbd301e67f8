// Everything that the window can ask for, by the area that answers, in the order in which the groups register. A new
// feature adds its group here; the last one tells the outside that the application runs.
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

/** Their pushes go to the window that asked, and their requests end with it. Each further window gets its own handlers. */
export const perWindowGroups: readonly RequestGroup[] = [chatRequests, translationRequests, webViewRequests]
