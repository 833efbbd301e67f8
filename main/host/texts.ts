// The texts that the host shows itself: the tray menu, its own notices, and the titles, buttons and file kinds in the
// system's dialogs. All other texts belong to the window.
import { type InterfaceLanguage, toInterfaceLanguage } from '../../base/interface-languages'
import { readSetting } from './settings/settings'

/**
 * The record type demands every language, but all four parameters are strings, so the compiler
 * doesn't notice when two are swapped. Keep the order: English, simplified Chinese, traditional
 * Chinese, Japanese.
 */
const text = (en: string, zh: string, zh_tw: string, ja: string): Record<InterfaceLanguage, string> => ({
  en,
  zh,
  zh_tw,
  ja,
})

/**
 * The keys are the names that `hostText` accepts, so a misspelled name fails to compile.
 * Placeholders such as `{{name}}` aren't checked: they must be spelled alike in all languages of a
 * row, and match the keys of the values that the caller passes.
 */
const texts = {
  showWindow: text('Show window', '显示窗口', '顯示視窗', 'ウィンドウを表示'),
  restart: text('Restart', '重启', '重新啟動', '再起動'),
  about: text('About', '关于', '關於', 'このアプリについて'),
  quit: text('Quit', '退出', '結束', '終了'),
  version: text('Version', '版本', '版本', 'バージョン'),
  couldNotStart: text(
    'Sivu could not start.',
    'Sivu 无法启动。',
    'Sivu 無法啟動。',
    'Sivu を起動できませんでした。',
  ),
  lostWindow: text(
    'The window of Sivu closed unexpectedly.',
    'Sivu 的窗口意外关闭。',
    'Sivu 的視窗意外關閉。',
    'Sivu のウィンドウが予期せず閉じました。',
  ),
  stillSaving: text(
    'Your last changes aren’t saved yet. If you quit now, they are lost.',
    '你最近的更改尚未保存。如果现在退出，这些更改将会丢失。',
    '你最近的變更尚未儲存。如果現在結束，這些變更將會遺失。',
    '最後の変更がまだ保存されていません。今終了すると失われます。',
  ),
  keepWaiting: text('Keep Waiting', '继续等待', '繼續等待', '待つ'),

  export: text('Export', '导出', '匯出', 'エクスポート'),
  import: text('Import', '导入', '匯入', 'インポート'),
  save: text('Save', '保存', '儲存', '保存'),

  exportWorkspace: text('Export Workspace', '导出工作空间', '匯出工作區', 'ワークスペースをエクスポート'),
  importWorkspace: text('Import Workspace', '导入工作空间', '匯入工作區', 'ワークスペースをインポート'),
  exportFile: text('Export File', '导出文件', '匯出檔案', 'ファイルをエクスポート'),
  exportPdf: text('Export PDF', '导出 PDF', '匯出 PDF', 'PDF をエクスポート'),
  exportEpub: text('Export EPUB', '导出 EPUB', '匯出 EPUB', 'EPUB をエクスポート'),
  exportDocument: text('Export Document', '导出文档', '匯出文件', '文書をエクスポート'),
  exportMarkdownZip: text(
    'Export Markdown as ZIP',
    '导出 Markdown ZIP',
    '匯出 Markdown ZIP',
    'Markdown を ZIP でエクスポート',
  ),
  exportFolderZip: text(
    'Export Folder as ZIP',
    '导出文件夹 ZIP',
    '匯出資料夾 ZIP',
    'フォルダーを ZIP でエクスポート',
  ),
  exportSubtitles: text('Export Subtitles', '导出字幕文件', '匯出字幕檔案', '字幕ファイルをエクスポート'),
  exportSubtitledVideo: text(
    'Export Video with Subtitles',
    '导出带字幕视频',
    '匯出含字幕的影片',
    '字幕付き動画をエクスポート',
  ),

  installPlugin: text(
    'Install this plugin?',
    '安装此插件？',
    '安裝此外掛？',
    'このプラグインをインストールしますか？',
  ),
  pluginRights: text(
    '“{{name}}” doesn’t come from Sivu and will run with your full rights: it can read, change and send all your files.',
    '“{{name}}”并非来自 Sivu，它将以你的全部权限运行，可以读取、更改和发送你的所有文件。',
    '「{{name}}」並非來自 Sivu，它將以你的全部權限執行，可以讀取、變更和傳送你的所有檔案。',
    '「{{name}}」は Sivu のプラグインではありません。あなたの権限で動作し、すべてのファイルを読み取り、変更、送信できます。',
  ),
  pluginReplaced: text(
    'It replaces “{{name}}” {{version}}.',
    '它会替换“{{name}}”{{version}}。',
    '它會取代「{{name}}」{{version}}。',
    '「{{name}}」{{version}} と置き換わります。',
  ),
  ownPluginReplaced: text(
    'It replaces Sivu’s own “{{name}}”.',
    '它会替换 Sivu 官方的“{{name}}”。',
    '它會取代 Sivu 官方的「{{name}}」。',
    'Sivu 公式の「{{name}}」と置き換わります。',
  ),
  install: text('Install', '安装', '安裝', 'インストール'),
  cancel: text('Cancel', '取消', '取消', 'キャンセル'),

  allFiles: text('All Files', '所有文件', '所有檔案', 'すべてのファイル'),
  documents: text('Document', '文档', '文件', '文書'),
  subtitles: text('Subtitles', '字幕', '字幕', '字幕'),
  videos: text('Video', '视频', '影片', '動画'),
}

/** Returns the text in the language of the interface. */
export function hostText(name: keyof typeof texts, values: Record<string, string> = {}): string {
  // The setting is read at each call, so a new language applies to the next text that is asked
  // for. A text that was handed out before, for example to a menu, doesn't change by itself.
  const row = texts[name][toInterfaceLanguage(readSetting('language'))]
  // With the name `Notes` and the version `1.2`, `pluginReplaced` becomes “It replaces “Notes”
  // 1.2.” A placeholder without a value turns into nothing instead of showing its braces. The
  // replacement is a function because a string would give `$&` and the like in a plugin's name a
  // special meaning. Inserted values aren't searched for placeholders again.
  return row.replace(/\{\{(\w+)\}\}/g, (_placeholder, key) => values[key] ?? '')
}
