/*
 * Declares the plugin to the application: its id, its title and description in four languages, and
 * that it works without a model.
 */
import { defineManifest } from '../common/manifest'

export default defineManifest({
  pluginId: 'Ytdlp',
  title: {
    en: 'Media download (yt-dlp)',
    zh: '媒体下载（yt-dlp）',
    zh_tw: '媒體下載（yt-dlp）',
    ja: '動画ダウンロード（yt-dlp）',
  },
  description: {
    en: 'Fetches video, sound and subtitles from a web page. Only that site and its servers are contacted.',
    zh: '从网页下载视频、音频和字幕，只会访问该网站及其服务器。',
    zh_tw: '從網頁下載影片、音訊和字幕，只會連線到該網站及其伺服器。',
    ja: 'ウェブページから動画・音声・字幕を取得します。通信先はそのサイトと配信サーバーだけです。',
  },
  category: '',
  needModel: false,
})
