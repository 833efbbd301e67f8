// The agent's tools, in the order in which it sees them.
import { docRead, mediaReadTranscript } from './documents/read-tools'
import { docList, docSearch } from './documents/search-tools'
import { docExtractTables, docInspect, docRenderPreview } from './docx/docx-tools'
import { docCreate, docImport, docStore } from './generated/write-tools'
import { pluginCapability, pluginList } from './plugins/catalogue-tools'
import { ytdlpCancel, ytdlpInfo, ytdlpSubtitles, ytdlpVideo } from './plugins/download-tools'
import { pluginPdfParse, pluginPdfTranslate, pluginTranscript, pluginTts } from './plugins/engine-tools'
import { pluginExec, pluginOperationExec } from './plugins/exec-tools'
import { pluginModelInstall, pluginModelList } from './plugins/model-tools'
import type { AgentTool } from './tool'

export { findPathEscape, type PathScope } from './paths'
export {
  type CapabilityOperation,
  type PluginCapabilityProfile,
  readPluginCapabilityProfile,
} from './plugins/capability'
export { findInstalledPlugin } from './plugins/installed'
export type { AgentTool, ToolContext } from './tool'

/** The tools of the server `sivu_docs`. */
export const documentTools: AgentTool[] = [
  docCreate,
  docList,
  docSearch,
  docRead,
  docInspect,
  docExtractTables,
  docRenderPreview,
  mediaReadTranscript,
  docImport,
  docStore,
]

/** The tools of the server `sivu_plugins`. */
export const pluginTools: AgentTool[] = [
  pluginCapability,
  pluginExec,
  pluginOperationExec,
  pluginList,
  pluginModelList,
  pluginModelInstall,
  pluginTranscript,
  pluginTts,
  pluginPdfParse,
  pluginPdfTranslate,
  ytdlpInfo,
  ytdlpVideo,
  ytdlpSubtitles,
  ytdlpCancel,
]
