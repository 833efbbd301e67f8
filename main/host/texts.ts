// What the host draws itself: the menu of the tray, its own notices, and the titles, buttons and file kinds of the
// system's dialogs. All other texts belong to the window.
import { readSetting } from './settings/settings'

type Texts = [english: string, simplifiedChinese: string, traditionalChinese: string, japanese: string]

const languages = ['en', 'zh', 'zh_tw', 'ja']

const texts = {
  showWindow: ['Show window', '显示窗口', '顯示視窗', 'ウィンドウを表示'],
  restart: ['Restart', '重启', '重新啟動', '再起動'],
  about: ['About', '关于', '關於', 'このアプリについて'],
  quit: ['Quit', '退出', '結束', '終了'],
  version: ['Version', '版本', '版本', 'バージョン'],
  couldNotStart: [
    'Sivu could not start.',
    'Sivu 无法启动。',
    'Sivu 無法啟動。',
    'Sivu を起動できませんでした。',
  ],
  lostWindow: [
    'The window of Sivu closed unexpectedly.',
    'Sivu 的窗口意外关闭。',
    'Sivu 的視窗意外關閉。',
    'Sivu のウィンドウが予期せず閉じました。',
  ],

  export: ['Export', '导出', '匯出', 'エクスポート'],
  import: ['Import', '导入', '匯入', 'インポート'],
  save: ['Save', '保存', '儲存', '保存'],

  exportWorkspace: ['Export Workspace', '导出工作空间', '匯出空間', 'ワークスペースをエクスポート'],
  importWorkspace: ['Import Workspace', '导入工作空间', '匯入空間', 'ワークスペースをインポート'],
  exportFile: ['Export File', '导出文件', '匯出檔案', 'ファイルをエクスポート'],
  exportPdf: ['Export PDF', '导出 PDF', '匯出 PDF', 'PDF をエクスポート'],
  exportEpub: ['Export EPUB', '导出 EPUB', '匯出 EPUB', 'EPUB をエクスポート'],
  exportDocument: ['Export Document', '导出文档', '匯出文件', '文書をエクスポート'],
  exportMarkdownZip: [
    'Export Markdown as ZIP',
    '导出 Markdown ZIP',
    '匯出 Markdown ZIP',
    'Markdown を ZIP でエクスポート',
  ],
  exportFolderZip: [
    'Export Folder as ZIP',
    '导出文件夹 ZIP',
    '匯出資料夾 ZIP',
    'フォルダーを ZIP でエクスポート',
  ],
  exportSubtitles: ['Export Subtitles', '导出字幕文件', '匯出字幕檔案', '字幕ファイルをエクスポート'],
  exportSubtitledVideo: [
    'Export Video with Subtitles',
    '导出带字幕视频',
    '匯出含字幕的影片',
    '字幕付き動画をエクスポート',
  ],

  allFiles: ['All Files', '所有文件', '所有檔案', 'すべてのファイル'],
  documents: ['Document', '文档', '文件', '文書'],
  subtitles: ['Subtitles', '字幕', '字幕', '字幕'],
  videos: ['Video', '视频', '影片', '動画'],
} satisfies Record<string, Texts>

/** In the language of the interface. */
export function hostText(name: keyof typeof texts): string {
  const [english, ...others] = texts[name]
  return [english, ...others][languages.indexOf(String(readSetting('language')))] ?? english
}
