// Every error that the window can explain, with its message for the log and for callers that compare messages. The
// texts for the user are in `ui/common/errors/error-texts.ts`.

/** The service whose settings can help. Missing where only the caller knows it. */
type OfService = {
  /**
   * Optional, so a code that takes only this type can be created with `{}`. A known id travels in
   * the `values` of the reason; no message prints it.
   */
  serviceId?: string
}

/**
 * The table is both data and the source of the types below: its keys become the error codes, and
 * the parameter of each function becomes the type of its values. `isReason` looks codes up here at
 * run time, so a stored reason is no longer recognised once its code is renamed or removed.
 */
export const errorMessages = {
  // Computer and network
  accessDenied: ({ path }: { path: string }) => `There is no permission to use "${path}"`,
  // This code, `proxyAddressInvalid` and `serviceAddressInvalid` share one text, so only the code
  // tells them apart.
  addressInvalid: () => 'Invalid URL',
  // The detail is the whole message. From a system error it is the text behind ", reason: ", so
  // "request failed, reason: connect ECONNREFUSED" gives "connect ECONNREFUSED". If that text
  // contains ":SSL routines::wrong version number:", only "SSL: wrong version number" is left.
  connectionFailed: ({ detail }: { detail: string }) => detail,
  // `isDiskFull` does not match this text, so another process can recognise the condition only by
  // the reason sent along, not by the message.
  diskFull: () => 'The disk is full',
  /** A record names a file outside the libraries that the user has never chosen on this computer. */
  fileNotChosen: ({ path }: { path: string }) => `"${path}" was not chosen on this computer`,
  // `ownReasonOf` turns ENOENT into this code only at depth 0, with a path that is a string and a
  // system call other than `spawn`. For a wrapped cause the outer error has to name the file.
  fileMissing: ({ path }: { path: string }) => `"${path}" does not exist`,
  programPartMissing: () => 'A part of the program could not be loaded',
  proxyAddressInvalid: () => 'Invalid URL',
  proxyRefused: ({ status }: { status: number }) => `The proxy refused the connection (${status})`,
  proxyTestFailed: () => '代理测试失败',
  proxyWantsLogin: () => 'The proxy wants a user name and password, or other ones (407)',
  // An entry without parameters can serve as a fallback, which `toRequestFailure` may call with no
  // arguments. Once it gets a required parameter, it drops out of `PlainErrorCode`, and passing
  // its code as a fallback no longer compiles.
  requestFailed: () => '请求错误',

  // Library
  archiveDamaged: () => 'The archive is damaged, or locked with a password',
  archiveNotUnpacked: () => 'The archive could not be unpacked',
  backupFolderMissing: ({ path }: { path: string }) => `The backup folder is missing: ${path}`,
  bookDamaged: () => 'The book is damaged',
  documentMissing: () => 'The document is no longer in the library',
  exportFailed: () => '导出失败',
  fileNotCreated: () => 'The file was not created',
  libraryBusy: () => 'A backup, a restore or a sync of the library is still running',
  emptyWorkspace: ({ name }: { name: string }) => `The workspace "${name}" holds nothing to export`,
  fileWithoutText: () => 'The file holds no text',
  /** For instance on a drive that isn't plugged in. */
  libraryMissing: ({ path }: { path: string }) => `The library folder is missing: ${path}`,
  /** A list in the root of the library. `file.repairLists` gives it its records back. */
  listDamaged: ({ name }: { name: string }) => `${name} is damaged`,
  /** A link of the file system in a library leads to other files of the user. */
  linkLeavesLibrary: ({ path }: { path: string }) => `A link at "${path}" leads out of the library`,
  linkNotRead: () => 'The link could not be read',
  linkNotSaved: () => '保存链接失败',
  nameTaken: ({ name }: { name: string }) => `"${name}" exists already`,
  noWorkspaceInPackage: () => 'folder file unexist',
  pdfDamaged: () => 'The PDF is damaged',
  pdfLocked: () => 'The PDF is locked with a password',
  sourceFileMissing: () => '源文件不存在',
  targetNotWritable: () => 'The folder cannot be written to',
  workspaceLeft: () => 'The workspace has been left',
  workspaceNotDeleted: ({ name }: { name: string }) => `"${name}" could not be deleted`,
  workspaceNotLoaded: () => 'The workspace is not loaded',
  workspaceNotSaved: () => 'The workspace could not be saved',

  // Sync
  connectionTestFailed: () => '连接测试失败',
  otherDeviceSyncs: () => 'A second device is syncing',
  serverFailed: () => 'The server did not complete the request',
  serverForbidden: () => 'The account has no access',
  serverFull: () => 'The server has no room for the file',
  serverLoginRefused: () => 'The server refused the user name or the password',
  serverUnreachable: () => 'The server cannot be reached',
  syncCancelled: () => '同步已取消',
  syncFailed: () => '同步失败',
  webdavAddressWrong: () => 'The address is no WebDAV folder',

  // Recordings
  audioLengthUnknown: () => '无法获取音频时长',
  audioRateUnknown: () => '无法获取音频采样率',
  noSoundTrack: () => 'The file has no sound',
  noSubtitlesToExport: () => '当前视频暂无可导出的字幕',
  noSubtitlesDrawn: () => '未生成可用的字幕贴图资源',
  noVideoEncoder: () => '当前 ffmpeg 未检测到可用的视频编码器',
  noVideoTrack: () => '当前文件不包含可导出的视频轨道',
  recordingDamaged: () => 'The recording is damaged',
  recordingNotProcessed: () => 'The recording could not be processed',
  videoMissing: () => '视频文件不存在',
  videoPathMissing: () => '缺少视频文件路径',
  videoWouldBeReplaced: () => '不能覆盖原视频，请选择其他文件名',
  transcriptEmpty: () => 'No transcript units were available for segmentation.',
  transcriptNotSegmented: () => 'Transcript segmentation produced an empty subtitle list.',

  // AI services
  answerFiltered: () => "The service's content filter ended the answer.",
  // The text ignores the parameter, which is there for its type: it lets the values carry a
  // service id, and it keeps the code out of `PlainErrorCode`, so that it can't be used as a
  // fallback.
  answerBrokenOff: (_: OfService) => 'The connection broke',
  answerMissing: (_: OfService) => 'The service sent no answer. Check its address.',
  answerTooLong: () => "The answer exceeds the model's output limit.",
  answerUnfinished: () => 'The answer broke off',
  balanceTooLow: () => 'The balance of the service account is too low',
  chatFailed: () => 'Chat request failed',
  // The text equals that of `serviceFailed` with `{ status: 401 }`, but the status is fixed here
  // and is not among the values.
  keyRefused: (_: OfService) => 'Provider request failed (401)',
  modelRefusedToAnswer: () => 'The model refused to answer.',
  modelUnavailable: ({ model, name }: { model: string; name: string } & OfService) =>
    `Model "${model}" is currently unavailable for service "${name}".`,
  noService: () => 'No available AI service. Please configure API key and chat model first.',
  quotaUsedUp: () => 'The quota of the service account is used up',
  /** A gateway before the model refuses the request for its size in bytes. */
  requestTooLarge: () => 'The request is larger than the service accepts',
  // `isRequestTooLong` treats this code and `requestTooLarge` alike, because less text can help
  // with both. Another code of that kind has to be added there too.
  requestTooLong: () => 'The request is too long for the model',
  serviceAddressInvalid: (_: OfService) => 'Invalid URL',
  serviceFailed: ({ status }: { status: number } & OfService) => `Provider request failed (${status})`,
  serviceOverloaded: () => 'The service is overloaded',
  // The message is word for word that of `serviceFailed`: `{ status: 503 }` gives "Provider
  // request failed (503)" for both. A caller that needs the difference has to read the code.
  serviceRefused: ({ status }: { status: number } & OfService) => `Provider request failed (${status})`,
  serviceUnavailable: ({ name }: { name: string } & OfService) =>
    `Service "${name}" is currently unavailable.`,
  serviceUnreachable: ({ detail }: { detail: string } & OfService) => detail,

  // Agent
  /** The service answers, but not in the form that the agent needs. */
  agentFormatMissing: (_: OfService) => 'Provider request failed (404): ',
  agentEnded: () => "The agent's process ended without an answer.",
  agentStepLimit: () => 'The agent reached its limit of steps for one question.',
  skillExists: ({ name }: { name: string }) => `Skill folder already exists: ${name}`,
  skillFileMissing: () => 'Selected folder does not contain SKILL.md',
  // The size is part of the text and not taken from a constant, so a changed limit needs a change
  // here too.
  skillFileTooLarge: () => 'SKILL.md is larger than 256 KB',
  skillFolderInvalid: () => 'Invalid source folder name',
  skillMissing: () => 'Skill not found',

  // Documents as context
  documentTextMissing: () => '未能提取文件正文内容',
  documentTextNotRead: () => '提取文档上下文失败',
  embeddingFailed: () => '向量嵌入处理失败',
  noEmbeddingService: () =>
    '未找到可用的 Embedding 服务，请先在服务设置中配置 SDK 地址、API Key 与 Embedding 模型',
  pathMissing: () => '缺少文件路径',
  searchTimedOut: () => 'The search took too long',
  retrievalFailed: () => '检索上下文失败',

  // Plugins
  converterNotInstalled: () => 'The plugin that converts PDFs is not installed',
  conversionNotCancelled: () => 'Failed to cancel PDF to Markdown conversion',
  documentNotConverted: () => '文档转 Markdown 失败',
  downloadFailed: () => '下载失败',
  downloadInterrupted: () => '下载被中断',
  downloadNotCancelled: () => 'Failed to cancel download',
  downloadTimedOut: () => '下载启动超时',
  modelDownloadFailed: () => 'Failed to start model download',
  modelNotChecked: () => 'Failed to check model file',
  modelNotDeleted: () => 'Failed to delete model file',
  modelNotListed: () => 'The model is not in the list of any plugin',
  modelsNotMoved: () => 'Failed to move model files',
  mediaNotDownloaded: () => 'Ytdlp plugin download failed',
  modelListFailed: () => '模型列表获取失败',
  pluginDamaged: () => 'The plugin package is damaged',
  pluginDeclined: () => 'The user declined the plugin',
  pluginFailed: () => 'Plugin exec failed',
  pluginForOtherSystem: () => 'The plugin does not run on this system',
  pluginLacksOperation: () => 'The plugin does not offer this',
  pluginNotImported: () => '插件导入失败',
  pluginNotInstalled: () => 'Plugin not installed',
  pluginNotListed: () => 'The plugin is not in the list',
  pluginNotLoaded: () => 'Failed to load plugin',
  pluginNotNewer: () => 'This version of the plugin is already installed',
  pluginNotUpdated: () => '插件更新失败',
  pluginWithoutResult: () => 'The plugin did not write a result',
  serviceNotStarted: () => '服务启动失败',
  serviceNotStopped: () => '服务停止失败',
  speechEmpty: () => 'The plugin returned no audio',
  speechFailed: () => '语音生成失败',
  speechNotSaved: () => 'The audio was not saved',
  // The index is shown as it comes: 3 gives "Paragraph 3 was not spoken". A caller that counts
  // from 0 has to add one first.
  speechPartFailed: ({ index }: { index: number }) => `Paragraph ${index} was not spoken`,
  speechTextMissing: () => 'There is no text to speak',
  taskTypeUnknown: ({ type }: { type: string }) => `Unsupported task type: ${type}`,
  transcriptionFailed: () => 'Transcription failed',
  transcriptionModelMissing: () => 'No model for the transcription is chosen',
  transcriptionNotCancelled: () => 'The transcription was not cancelled',
  transcriptionServiceMissing: () => 'No service for the transcription is chosen',
  translationFailed: () => '翻译失败',
}

type Messages = typeof errorMessages

/**
 * `ErrorReason` maps over this union and so ties each code to its own values: the compiler refuses
 * `fileMissing` without a `path`.
 */
export type ErrorCode = keyof Messages

/** The values in the texts of each code. Most have none. */
export type ErrorValues = {
  /**
   * A function that needs an argument is not assignable to `() => string`, which separates the two
   * cases. `diskFull` takes the first branch, where only `{}` fits; `fileMissing` takes the second
   * and gets `{ path: string }`. The test comes first because a function without parameters has no
   * parameter type to read.
   */
  [Code in ErrorCode]: Messages[Code] extends () => string
    ? Record<string, never>
    : Parameters<Messages[Code]>[0]
}

/** The codes without values. */
export type PlainErrorCode = {
  /**
   * Codes whose function needs an argument become `never`, which vanishes when the mapped type is
   * indexed into a union. So `diskFull` stays and `keyRefused` goes, although its only value is
   * optional.
   */
  [Code in ErrorCode]: Messages[Code] extends () => string ? Code : never
}[ErrorCode]
