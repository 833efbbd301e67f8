// Plugins, AI services, and the search for passages in documents for questions to them.
import type { AiServices } from '../../base/plugin/host-tools'
import type { RequestGroup } from '../host'
import { chatRequests } from './chat'
import { createPluginContext } from './instances/context'
import { createPluginManager } from './manager'
import { presetRequests } from './presets'
import { apiServerRequests } from './requests/api-server'
import { instanceRequests } from './requests/instances'
import { managementRequests } from './requests/management'
import { mediaDownloadRequests } from './requests/media-downloads'
import { pdfParseRequests } from './requests/pdf-parse'
import { speechRequests } from './requests/speech'
import { speechModelRequests } from './requests/speech-models'
import { translationRequests } from './requests/translation'
import { retrievalRequests } from './retrieval'
import { screenRequests } from './screens'

export * from './answers'
export * from './audio'
export {
  ytdlpAnalyze,
  ytdlpDownloadSubtitles,
  ytdlpDownloadVideo,
} from './downloads'
export { cancelPluginJob, loadConfiguredPlugin } from './instances'
export { requireSuccess } from './instances/results'
export { getPluginsConfig } from './manager'
export { executePluginMethod } from './requests/instances'
export { callOperation, hasOperation } from './requests/operations'
export { runTtsGenerate } from './requests/speech'
export { translationRequests } from './requests/translation'
export { runningEmbeddings } from './retrieval'
export { splitText } from './retrieval/chunks'
export { contentListPieces, parsedMarkdownText } from './retrieval/sources'
export * from './services'

/** `aiServices` is a parameter because it comes from `main/agent`, which imports this module. */
export const pluginRequests =
  (aiServices: AiServices): RequestGroup =>
  (context) => {
    const { platform, window } = context
    const manager = createPluginManager((...instance) =>
      createPluginContext({ window, aiServices }, ...instance),
    )
    return {
      ...managementRequests(manager, platform, window),
      ...instanceRequests,
      ...apiServerRequests(context),
      ...screenRequests(context),
      ...chatRequests(window),
      ...translationRequests(context),
      ...pdfParseRequests(context),
      ...speechRequests(context),
      ...speechModelRequests(context),
      ...mediaDownloadRequests,
      ...retrievalRequests,
      ...presetRequests,
    }
  }
