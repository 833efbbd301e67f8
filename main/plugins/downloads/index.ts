export { downloadManager } from './download-manager'

export { INVALID_URL, isUrlText } from './media-sites'
export { downloadModel, modelDownloads } from './model-downloads'
export { deleteModel, getWhisperDefaultPath, getWhisperModelPath, moveModels } from './model-folder'
export { cancelYtdlpDownload, ytdlpAnalyze, ytdlpDownloadSubtitles, ytdlpDownloadVideo } from './ytdlp'
