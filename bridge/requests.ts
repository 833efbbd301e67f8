// The table of all requests from the window to the host. The page's `SIVU`, the host's handlers and the types of both
// sides are derived from it. A new request is a new line here and a handler in the host.
import type { SentError } from '../base/errors/coded-error'
import type {
  AgentPresetCategory,
  AgentService,
  AgentServiceInput,
  ChatMode,
  ChatPlace,
  DocumentContext,
  EmbeddingsOptions,
  EmbeddingsResult,
  RetrievalFile,
  RetrievalResult,
  RetrieveContextsRequest,
  StoredAgentService,
  StreamChatRequest,
  StreamChatResult,
  TranscriptSegmentRequest,
  TranscriptSegmentResult,
} from './ai'
import type { ChangedChapter, ParsedEpub } from './epub'
import type {
  MediaExportPayload,
  SubtitleFileExportResult,
  SubtitleFileFormat,
  VideoExportMode,
  VideoSubtitleExportResult,
} from './media-export'
import type {
  DocumentTranslateReply,
  DocumentTranslateRequest,
  MediaAnalysis,
  MediaDownloadReply,
  MediaDownloadRequest,
  ModelEntry,
  ModelReply,
  OnlinePluginList,
  PdfParseRequest,
  PdfParseResult,
  PluginChatReply,
  PluginChatRequest,
  PluginExplainRequest,
  PluginInstallReply,
  PluginInstallResult,
  PluginList,
  PluginManifest,
  PluginSettings,
  PluginStopRequest,
  PluginsConfig,
  PluginTranslateReply,
  PluginTranslateRequest,
  TranslateStreamOptions,
  TTSGenerateReply,
  TTSGenerateRequest,
  TTSParagraphSynthesisOptions,
} from './plugins'
import type {
  BackupResult,
  BackupTypeInfo,
  ChosenFolders,
  Conversation,
  DataPart,
  DialogOptions,
  DocumentPlace,
  DownloadRequest,
  ExportResult,
  Failure,
  FolderRecord,
  ImportableEntry,
  ImportReply,
  IpcResult,
  LibraryFileRecord,
  LibraryIndex,
  MarkdownExportBundle,
  NoteData,
  OcrResult,
  OpenRecord,
  PanelState,
  PickedPath,
  SaveFileOptions,
  SettingsRecord,
  StoredVoice,
  SyncConfig,
  SyncResult,
  SyncStatus,
  Tag,
  ThemeSource,
  TrashEntry,
  VoiceAsset,
  WorkspaceFallback,
  WorkspaceFolderZipOptions,
  WorkspaceListRepair,
  WorkspaceRecord,
} from './records'
import { sanitizeMediaExportPayload } from './sanitize'
import type {
  AgentSkill,
  GenerateSkillRequest,
  InstalledSkill,
  InstallSkillRequest,
  PluginSkillResult,
  SkillRoots,
} from './skills'
import type { UpdateCheckResult, UpdateDownloadResult } from './updates'
import type {
  HyperframesRuntimeStatus,
  KnowledgeBriefRequest,
  KnowledgeBriefResult,
  PreviewServerInfo,
  ProjectCommandRequest,
  ProjectCommandResult,
  RuntimeInstallReply,
  VideoReply,
  WebsiteProjectResult,
  WebsiteVideoRequest,
} from './video-projects'
import type { WebViewStep } from './web-view'

/**
 * `Sent` are the arguments that the handler gets. They differ from the page's arguments only if there is a `reshape`
 * function.
 */
interface RequestSpec<Args extends unknown[], Answer, Sent extends unknown[] = Args> {
  readonly reshape?: (...args: Args) => Sent
  /** This field is never set. It only carries the types. */
  readonly types?: { args: Args; answer: Answer; sent: Sent }
}

const request = <Args extends unknown[], Answer = void>(): RequestSpec<Args, Answer> => ({})

const reshaped = <Answer, Args extends unknown[], Sent extends unknown[]>(
  reshape: (...args: Args) => Sent,
): RequestSpec<Args, Answer, Sent> => ({ reshape })

type MediaExport = Partial<MediaExportPayload> | null | undefined

/** The keys are the namespace and function on `SIVU`, in the order in which it lists them. */
export const requests = {
  openExternal: request<[url: string]>(),
  openDialog: request<
    [kind: 'showOpenDialogSync' | 'showSaveDialogSync', options?: DialogOptions, multiple?: boolean],
    PickedPath | PickedPath[] | undefined
  >(),
  /** Also opens files with the system's program for them, unless `foldersOnly` is true. */
  openFolderDialog: request<[path: string | string[], options?: { foldersOnly: boolean }], boolean>(),
  copyToClipboard: request<[text: string]>(),
  exportFileDialog: request<
    [path: string, info: { workspaceId?: string; name?: string }, defaultSavePath?: string],
    ExportResult
  >(),

  'app.openWin': request<[ignored?: unknown]>(),
  'app.startServer': request<[], string>(),
  'app.reportBug': request<[report: { type: string; [key: string]: unknown }]>(),
  'app.exportLogs': request<[target: string], string>(),
  /** `image` is a data URL or the path of a picture. Returns "" when recognition has failed. */
  'app.ocr': request<[image: string], OcrResult | ''>(),
  'app.checkForUpdates': request<[], UpdateCheckResult>(),
  'app.getCurrentVersion': request<[], string>(),
  'app.pageTrack': request<[page?: string, properties?: OpenRecord]>(),
  'app.actionTrack': request<[event: string, properties?: OpenRecord]>(),

  'license.getApiModels': request<[], Record<string, string[]> | null>(),

  'setting.getSetting': request<[key?: keyof SettingsRecord], unknown>(),
  'setting.changeSetting': request<[key: keyof SettingsRecord, value: unknown], SettingsRecord>(),
  'setting.testProxy': request<[], number>(),
  'setting.refreshProxy': request<[], { host: string; port: string } | null>(),
  'setting.changeTheme': request<[source?: ThemeSource], boolean>(),
  'setting.changeLanguage': request<[language: string]>(),
  'setting.changeTray': request<[tray: { enabled: boolean }]>(),
  /** Returns whether the desktop has a tray that can show our icon. */
  'setting.hasTray': request<[], boolean>(),
  'setting.getDeviceName': request<[], string>(),

  'locales.openFolder': request<[]>(),

  'plugin.embeddings': request<
    [files: RetrievalFile[], options?: EmbeddingsOptions],
    IpcResult<EmbeddingsResult>
  >(),
  'plugin.startPluginService': request<[pluginId: string], unknown>(),
  'plugin.stopPluginService': request<[pluginId: string], IpcResult<string>>(),
  'plugin.checkServiceStart': request<[pluginId: string], unknown>(),
  'plugin.getPluginModels': request<[pluginId: string], IpcResult>(),
  'plugin.getAgentInfo': request<[], AgentPresetCategory[]>(),
  'plugin.getLocalPluginList': request<[], PluginList>(),
  'plugin.getOnlinePluginList': request<[], OnlinePluginList>(),
  'plugin.retrieveContexts': request<[query: RetrieveContextsRequest], IpcResult<RetrievalResult>>(),
  'plugin.getDocumentContext': request<
    [file: RetrievalFile, options?: { maxChars?: number }],
    IpcResult<DocumentContext>
  >(),
  'plugin.chat': request<[pluginId: string, chat: PluginChatRequest, signalId: string], PluginChatReply>(),
  'plugin.stopChat': request<[request: PluginStopRequest]>(),
  'plugin.translate': request<
    [pluginId: string, translation: PluginTranslateRequest, stream?: TranslateStreamOptions],
    PluginTranslateReply
  >(),
  'plugin.pluginTranslate': request<
    [pluginId: string, translation: DocumentTranslateRequest],
    DocumentTranslateReply
  >(),
  'plugin.localParsePdf': request<
    [pluginId: string, parse: PdfParseRequest],
    { success: true; data: PdfParseResult }
  >(),
  'plugin.cancelLocalParsePdf': request<[pluginId: string, signalId: string], IpcResult>(),
  'plugin.stopTranslate': request<[pluginId: string, signalId: string]>(),
  'plugin.loadPlugin': request<[pluginId: string, configuration?: OpenRecord], { success: true } | Failure>(),
  'plugin.exec': request<[pluginId: string, method: string, options?: OpenRecord | string], IpcResult>(),
  'plugin.explain': request<
    [pluginId: string, chat: PluginExplainRequest, target?: string],
    IpcResult<string>
  >(),
  'plugin.getPluginsConfig': request<[], PluginsConfig>(),
  'plugin.setPluginsConfig': request<[config: PluginSettings], PluginSettings>(),
  'plugin.setAgentConfig': request<[presets: AgentPresetCategory[]], AgentPresetCategory[]>(),
  'plugin.updateAIPlugin': request<[plugin: PluginManifest], PluginInstallReply>(),
  'plugin.cancelPluginUpdate': request<[pluginId: string], boolean>(),
  'plugin.uninstallAIPlugin': request<[pluginId: string], Extract<PluginInstallResult, { success: true }>>(),
  'plugin.importAIPlugin': request<[], PluginInstallReply | undefined>(),
  'plugin.ttsGenerate': request<[pluginId: string, speech: TTSGenerateRequest], TTSGenerateReply>(),
  'plugin.ttsCancel': request<[pluginId: string, signalId: string], unknown>(),
  'plugin.ttsParagraphSynthesis': request<[paths: string[], file: TTSParagraphSynthesisOptions], string>(),
  /** Returns the path of a silent recording, for a paragraph such as "* * *". */
  'plugin.ttsPause': request<[fileName: string], string>(),
  'plugin.ttsCancelParagraphSynthesis': request<[signalId: string], unknown>(),
  'plugin.downloadWhisperModel': request<
    [model: ModelEntry],
    ModelReply<{ taskId: string; message: string }>
  >(),
  'plugin.cancelWhisperModelDownload': request<
    [taskId: string, fileName: string],
    { success: boolean; message: string } | Failure
  >(),
  'plugin.getWhisperModelPath': request<[], { success: true; data: string }>(),
  'plugin.getWhisperDefaultPath': request<[], { success: true; data: string }>(),
  'plugin.checkWhisperModelExists': request<
    [fileName: string],
    ModelReply<{ exists: boolean; path: string }>
  >(),
  'plugin.moveWhisperModels': request<
    [folder: string],
    ModelReply<{ message: string; movedCount: number }>
  >(),
  'plugin.deleteWhisperModel': request<[fileName: string], ModelReply<{ message: string }>>(),
  'plugin.getYtdlpDownloadInfo': request<[url: string], IpcResult<MediaAnalysis>>(),
  'plugin.ytdlpDownloadVideo': request<[video: MediaDownloadRequest], MediaDownloadReply>(),
  'plugin.ytdlpCancelDownload': request<
    [uuid: string],
    { success: true } | { success: false; error: string }
  >(),

  'agent.listSkills': request<[workspacePath?: string], IpcResult<AgentSkill[]>>(),
  'agent.getSkillRoots': request<[], IpcResult<SkillRoots>>(),
  'agent.installSkill': request<[skill: InstallSkillRequest], IpcResult<InstalledSkill>>(),
  'agent.deleteSkill': request<[skill: { skillPath: string; workspacePath?: string }], IpcResult>(),
  'agent.generateSkillFromPlugin': request<[source: GenerateSkillRequest], IpcResult<PluginSkillResult>>(),
  'agent.getServices': request<[], IpcResult<AgentService[]>>(),
  'agent.createService': request<[service?: AgentServiceInput], IpcResult<StoredAgentService>>(),
  'agent.updateService': request<
    [change: { serviceId: string; updatedService: AgentServiceInput }],
    IpcResult<StoredAgentService>
  >(),
  'agent.deleteService': request<[service: { serviceId: string }], IpcResult<{ deleted: boolean }>>(),
  'agent.streamChat': request<[chat: StreamChatRequest], IpcResult<StreamChatResult>>(),
  'agent.segmentTranscript': request<
    [transcript: TranscriptSegmentRequest],
    IpcResult<TranscriptSegmentResult>
  >(),
  'agent.cancelChat': request<
    [chat: { signalId: string; mode?: ChatMode }],
    IpcResult<{ interrupted: boolean }>
  >(),
  /** Removes what the agent has stored about a chat. To be called when the chat or messages of it are deleted. */
  'agent.forgetChat': request<[chat: ChatPlace], IpcResult>(),

  'conversation.migrateLegacyChatList': request<
    [],
    { migrated: boolean; globalCount: number; fileCount: number }
  >(),
  'conversation.getGlobalConversations': request<[], Conversation[]>(),
  'conversation.saveGlobalConversations': request<[list: Conversation[], base?: Conversation[]]>(),
  'conversation.getFileConversations': request<[path: string, workspaceId?: string], Conversation[]>(),
  'conversation.saveFileConversations':
    request<[path: string, workspaceId: string | undefined, list: Conversation[], base?: Conversation[]]>(),

  'file.exportWorkspaceFolderZip': request<[options: WorkspaceFolderZipOptions], ExportResult>(),
  'file.getRealPath': request<[path: string, resourceFolder?: string], string>(),
  'file.exportMarkdownBundle': request<[bundle: MarkdownExportBundle], ExportResult>(),
  'file.exportNoteWithImages': request<
    [markdown: string, noteId: string, fileName: string, images: string[]],
    ExportResult
  >(),
  'file.getFonts': request<[fileName: string], string>(),
  'file.ensureDir': request<[path: string], true>(),
  'file.pathExist': request<[path: string], boolean>(),
  'file.fileExist': request<[document: DocumentPlace], boolean>(),
  'file.readFileUint8': request<
    [path: string, absolute?: boolean, workspaceId?: string],
    Uint8Array | null
  >(),
  'file.getData': request<[workspaceId?: string], LibraryFileRecord[]>(),
  'file.updateData': request<[list: LibraryFileRecord[], libraryFolder?: string]>(),
  /** Gives the current library its damaged lists back, as far as possible. */
  'file.repairLists': request<[]>(),
  'file.getArxivPapers': request<[], OpenRecord[]>(),
  'file.updateArxivPapers': request<[list: OpenRecord[]]>(),
  'file.getNoteData': request<[], NoteData[]>(),
  /**
   * Here and in other requests, `base` is the version that was changed. It is only given if the window has read a newer
   * one since then, because the host knows what was read last.
   */
  'file.updateNoteData': request<[list: NoteData[], removed?: Pick<NoteData, 'noteId'>, base?: NoteData[]]>(),
  'file.getWikiData': request<[], OpenRecord[]>(),
  'file.saveWikiDataItem': request<[wiki: OpenRecord, base?: OpenRecord]>(),
  'file.deleteWikiDataItem': request<[wikiId: string]>(),
  'file.saveNoteImg': request<[imagePath: string, noteId: string], { url: string; absolutePath: string }>(),
  'file.deleteNoteImg': request<[path: string, workspaceId?: string], boolean>(),
  'file.cancelDownload': request<[ids: string[]]>(),
  'file.readFile': request<
    [path: string, encoding?: string | null, absolute?: boolean],
    string | Uint8Array | null
  >(),
  'file.readDocx': request<[document: DocumentPlace], Uint8Array | null>(),
  'file.saveFileData': request<[target: string, parts: DataPart | DataPart[], workspaceId?: string]>(),
  /** Who changes a part beside a document and sends it back must read it with `isForEditing`. */
  'file.readFileData': request<
    [target: string, names: string | string[], workspaceId?: string, isForEditing?: boolean],
    Record<string, unknown>
  >(),
  'file.deletePluginTranslate': request<[document: DocumentPlace, translateId: string]>(),
  'file.saveExtFile':
    request<[path: string, file: { fileName: string; ext: string; data: string }, absolute?: boolean]>(),
  'file.copyExtFileFromPath':
    request<
      [path: string, file: { sourcePath: string; fileName: string; ext: string }, absolute?: boolean]
    >(),
  'file.readTxt': request<[path: string], unknown>(),
  'file.updateTxt': request<[path: string, text: string], string>(),
  'file.saveFileCover': request<[path: string, dataUrl: string, workspaceId?: string], string>(),
  'file.saveFile': request<[source: string, fileId: string, options?: SaveFileOptions], ImportReply>(),
  'file.cancelImport': request<[fileIds: string[]]>(),
  'file.backupFiles': request<[workspaces: WorkspaceRecord[]], BackupResult>(),
  'file.backupAll': request<[workspaces: WorkspaceRecord[]], BackupResult>(),
  'file.saveLink': request<
    [fileId: string, url: string],
    LibraryFileRecord | { success: false; error: string }
  >(),
  /**
   * Must be called when the user chooses files that are not imported. Without it the host refuses to read them, because
   * records of strangers may name any file.
   */
  'file.rememberOutsideFiles': request<[paths: string[]]>(),
  'file.saveTempFile': request<[bytes: Uint8Array, name?: string], VoiceAsset>(),
  'file.saveTTSVoiceAsset': reshaped<VoiceAsset, [data: Uint8Array, fileName?: string], [AssetData]>(
    (data, fileName) => [{ data, fileName }],
  ),
  'file.importTTSVoiceAsset': reshaped<VoiceAsset, [sourcePath: string, fileName?: string], [AssetSource]>(
    (sourcePath, fileName) => [{ sourcePath, fileName }],
  ),
  'file.deleteTTSVoiceAsset': request<[fileName: string]>(),
  'file.readTTSVoiceAssetsManifest': request<[], StoredVoice[]>(),
  'file.writeTTSVoiceAssetsManifest': reshaped<
    { path: string; count: number },
    [assets: StoredVoice[]],
    [{ assets: StoredVoice[] }]
  >((assets) => [{ assets }]),
  'file.downloadFiles': request<[downloads: DownloadRequest[]]>(),
  'file.getMindMapData': request<[], [string, unknown][]>(),
  'file.saveMindMapData': request<[list: [string, unknown][]]>(),
  'file.getSummaryData': request<[], [string, unknown][]>(),
  'file.saveSummaryData': request<[list: [string, unknown][]]>(),
  'file.getTranslatePanelState': request<[path: string, workspaceId?: string], PanelState | null>(),
  'file.saveTranslatePanelState':
    request<[path: string, workspaceId: string | undefined, state: PanelState]>(),
  'file.getPdfTranslatePanelState': request<[path: string, workspaceId?: string], PanelState | null>(),
  'file.savePdfTranslatePanelState':
    request<[path: string, workspaceId: string | undefined, state: PanelState]>(),
  /** Reads the lists at one moment, so that none of them has a record that has moved to another. */
  'file.getLibraryIndex': request<[], { [List in keyof LibraryIndex]: LibraryIndex[List] | SentError }>(),
  /**
   * Stores lists as one step, so that a record that moves is always in one of them. Returns the ids of the documents that
   * were restored after another computer had deleted them for good.
   */
  'file.saveLibraryIndex': request<[lists: Partial<LibraryIndex>], string[]>(),
  'file.getTrash': request<[], TrashEntry[]>(),
  'file.saveTrash': request<[list: TrashEntry[], erase?: DocumentPlace[]], boolean>(),
  'file.unZipFolder': request<[path: string, subFolder?: string], ImportableEntry[]>(),
  'file.updateAnnotations':
    request<[list: OpenRecord[], path: string, workspaceId?: string, base?: OpenRecord[]]>(),
  'file.getAnnotations': request<[path: string, workspaceId?: string], OpenRecord[]>(),
  'file.getTags': request<[], Tag[]>(),
  'file.saveTags': request<[list: Tag[]]>(),
  'file.updateTranslateData': request<[data: unknown, document: DocumentPlace]>(),
  /** Adds pairs to the stored ones, and replaces those with the same key. */
  'file.addTranslates': request<[pairs: [key: string, entry: unknown][], document: DocumentPlace]>(),
  'file.saveTranslateWords': request<[list: OpenRecord[], path: string, workspaceId?: string]>(),
  'file.getTranslateWords': request<[path: string, workspaceId?: string], OpenRecord[]>(),
  'file.updateOcrContents': request<[contents: unknown, document: DocumentPlace]>(),
  'file.getOcrContents': request<[document: DocumentPlace], unknown>(),
  'file.exportPdf': request<[bytes: Uint8Array, defaultName: string], ExportResult>(),
  'file.updatePDFFile': request<[bytes: Uint8Array, path: string]>(),
  'file.exportEpub': request<[file: LibraryFileRecord, chapters: ChangedChapter[]], ExportResult>(),
  'file.epubParse': request<[path: string], ParsedEpub>(),
  /** Loads the code that `file.exportDoc` needs, because this takes a while. */
  'file.prepareDocExport': request<[]>(),
  'file.exportDoc': request<[file: { name: string }, html: string], ExportResult>(),
  'file.getPdfFile': request<
    [fileId: string | number],
    { file: LibraryFileRecord; workspaceFilePath: string } | null
  >(),
  'file.exportPdfFile': reshaped<
    void,
    [fileId: string, translation: OpenRecord, layout: PageLayout],
    [string, OpenRecord, PageLayout]
  >((fileId, translation, { lineHeight, scale }) => [fileId, translation, { lineHeight, scale }]),
  'file.abortExport': request<[fileId: string]>(),
  'file.getTempDir': request<[], string>(),
  'file.mediaToWav': request<[media: DocumentPlace], string>(),
  'file.audioFileToWav': request<[path: string], string>(),
  'file.getAudioDuration': request<[path: string], number>(),
  /** Returns the second at which the recording's own time begins. Transcripts and exports count from there. */
  'file.getMediaStart': request<[media: DocumentPlace], number>(),
  'file.exportVideoWithSubtitles': reshaped<
    VideoSubtitleExportResult,
    [payload: MediaExport, options?: VideoOptions, taskId?: string],
    [MediaExportPayload, VideoOptions | undefined, string | undefined]
  >((payload, options, taskId) => [sanitizeMediaExportPayload(payload), options, taskId]),
  'file.exportSubtitleFile': reshaped<
    SubtitleFileExportResult,
    [payload: MediaExport, options?: SubtitleOptions],
    [MediaExportPayload, SubtitleOptions | undefined]
  >((payload, options) => [sanitizeMediaExportPayload(payload), options]),
  /** Returns whether this export was running. Its own request then returns that it was cancelled. */
  'file.cancelVideoWithSubtitlesExport': request<[taskId: string], boolean>(),
  'file.deleteFile': request<[path: string]>(),
  'file.deleteFolder': request<[path: string]>(),
  'file.restoreBackup': request<[folder: string, chosen?: ChosenFolders], BackupResult>(),
  'file.checkBackupType': request<[folder: string, chosen?: ChosenFolders], BackupTypeInfo>(),
  'file.copyFile': request<[sources: string[], document: DocumentPlace, subFolder: string]>(),

  'workspace.getWorkspace': request<[], WorkspaceRecord[]>(),
  'workspace.getCurrentWorkspace': request<[], WorkspaceRecord>(),
  'workspace.takeStartFallback': request<[], WorkspaceFallback | undefined>(),
  'workspace.takeListRepair': request<[], WorkspaceListRepair | undefined>(),
  'workspace.saveWorkspace': request<
    [workspace: WorkspaceRecord],
    | { success: true; workspaceData: WorkspaceRecord[] }
    | { success: false; message: string; existWorkspace?: WorkspaceRecord }
  >(),
  'workspace.deleteWorkspace': request<[workspace: WorkspaceRecord], WorkspaceRecord[] | false>(),
  'workspace.exportWorkspace': request<[workspace: WorkspaceRecord], { success: boolean; path?: string }>(),
  'workspace.importWorkspace': request<
    [target: WorkspaceRecord],
    { success: boolean; data?: Record<string, unknown>; message?: string }
  >(),
  'workspace.saveFolder': request<[parentId?: string], FolderRecord | undefined>(),
  'workspace.getFolderData': request<[workspace?: WorkspaceRecord], FolderRecord[]>(),
  'workspace.saveFolderData': request<[list: FolderRecord[]], true | undefined>(),
  'workspace.deleteFolder': request<
    [folderId: string],
    { succuss: true; folderData: FolderRecord[]; ids: string[] } | { succuss: false; message: string }
  >(),
  'workspace.renameFolder': request<[path: string, name: string], string>(),
  'workspace.updateFolder': request<[ignored?: unknown, ignoredToo?: unknown], FolderRecord[]>(),
  'workspace.checkSubFolder': request<[parent: string, path: string, countEqual?: boolean], boolean>(),

  'sync.start': request<[config: SyncConfig, workspaceId: string], SyncResult>(),
  'sync.cancel': request<[id: string], SyncResult>(),
  'sync.getStatus': request<[id: string], SyncStatus>(),
  'sync.connection': request<[config: SyncConfig], SyncResult>(),
}

/** Requests that have no function on `SIVU`. `hostChannel` sends them under these names. */
const channelRequests = {
  'start-update': request<[], UpdateDownloadResult>(),
  'cancel-download': request<[]>(),
  'quit-and-install': request<[]>(),
  'retry-update-check': request<[], UpdateCheckResult>(),
  'silent-check-for-updates': request<[], boolean>(),
  'read-file-documents': request<[files: DocumentPlace[]], string[]>(),
  /** The answer to the notification `library:pause`. */
  'library-paused': request<[pauseId: string]>(),
  'clear-temp-dir': request<[]>(),
  'add-image-to-library': request<[path: string], { success: boolean; path?: string; message?: string }>(),
  'get-image-library': request<[], string[]>(),
  /** Returns what the plugin's `startService` returns. */
  'start-api-server': request<[], unknown>(),
  'set-agent-info': request<[presets: AgentPresetCategory[]]>(),
  'set-plugin-settings': request<[settings: OpenRecord], OpenRecord>(),
  'get-plugin-settings': request<[], OpenRecord>(),
  'get-graphics-card': request<[], string>(),
  /** Returns the address that replaces both arXiv's API and its site, or "" when there is none. */
  'get-arxiv-url': request<[], string>(),
  'get-machine-id': request<[], string>(),
  'translate-window:get-state': request<[], { pinned: boolean }>(),
  /** Any value except false pins the window. */
  'translate-window:set-pinned': request<[pinned?: unknown], IpcResult<{ pinned: boolean }>>(),
  'hyperframes-runtime:get-status': request<[], VideoReply<HyperframesRuntimeStatus>>(),
  'hyperframes-runtime:install': request<[], RuntimeInstallReply>(),
  'hyperframes:create-website-video-project': request<
    [project: WebsiteVideoRequest],
    VideoReply<WebsiteProjectResult>
  >(),
  'hyperframes:create-knowledge-brief-project': request<
    [project: KnowledgeBriefRequest],
    VideoReply<KnowledgeBriefResult>
  >(),
  /** Resolves when the command has ended. `hyperframes-task-event` reports its progress. */
  'hyperframes:run-project-command': request<
    [command: ProjectCommandRequest],
    VideoReply<ProjectCommandResult>
  >(),
  'hyperframes:open-preview': request<[projectPath: string], VideoReply<PreviewServerInfo>>(),
  'hyperframes:open-project-path': request<
    [path: string],
    { success: true } | { success: false; error: string }
  >(),
  /** `success` is false when no command with this id is running. */
  'hyperframes:cancel-task': request<[taskId: string], { success: boolean }>(),
  /** Returns the absolute path of a file that was picked in the page or dropped on it. See `getPathForFile`. */
  'get-file-path': request<[slot: string], string | undefined>(),
  /**
   * Shows an outside page in an empty frame of the calling page. The frame's id is also the id of the view, which ends
   * when the frame is removed.
   */
  'web-view:open': request<[frameId: string, earlierUrls: string[]]>(),
  'web-view:load': request<[frameId: string, url: string]>(),
  'web-view:go': request<[frameId: string, step: WebViewStep]>(),
  /** Runs a script in the view's isolated world and returns its value. */
  'web-view:run': request<[frameId: string, source: string], unknown>(),
  /** Runs a script among the site's own ones. */
  'web-view:run-in-site': request<[frameId: string, source: string]>(),
  /** Compiles the plugin's settings screen as a CommonJS module body. Returns its slot in the page's global scope. */
  'compile-plugin-screen': request<[pluginId: string], string>(),
}

/** Alternative names of requests, for callers that use another spelling. */
export const aliases = { 'file.exportPDf': 'file.exportPdf' } as const

interface AssetData {
  data: Uint8Array
  fileName?: string
}
interface AssetSource {
  sourcePath: string
  fileName?: string
}
interface PageLayout {
  lineHeight: number
  scale: number
}
interface VideoOptions {
  mode?: VideoExportMode
}
interface SubtitleOptions {
  format?: SubtitleFileFormat
}

type Table = typeof requests & typeof channelRequests
type Types<Name extends RequestName> = NonNullable<Table[Name]['types']>

export type RequestName = keyof Table
export type RequestArgs<Name extends RequestName> = Types<Name>['args']
export type RequestAnswer<Name extends RequestName> = Types<Name>['answer']
export type SentArgs<Name extends RequestName> = Types<Name>['sent']

export const requestNames = [...Object.keys(requests), ...Object.keys(channelRequests)] as RequestName[]
