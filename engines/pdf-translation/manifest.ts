/*
 * Declares how the plugin presents itself: its id, its category, and a title and description in
 * four languages. It is plain data without logic, handed to defineManifest as the default export.
 */
import { defineManifest } from '../common/manifest'

export default defineManifest({
  pluginId: 'PDF2ZH',
  title: { en: 'PDF translation', zh: 'PDF 翻译', zh_tw: 'PDF 翻譯', ja: 'PDF 翻訳' },
  description: {
    en: 'Translates a PDF and keeps its layout. The text of its paragraphs goes to the AI service that you choose; the file stays on this computer.',
    zh: '翻译 PDF 并保留版式。段落文字会发送给你选择的 AI 服务，文件本身留在本机。',
    zh_tw: '翻譯 PDF 並保留版面。段落文字會傳送給你選擇的 AI 服務，檔案本身留在這台電腦。',
    ja: 'レイアウトを保ったまま PDF を翻訳します。段落のテキストは選択した AI サービスに送信され、ファイル自体はこのコンピューターに残ります。',
  },
  category: 'pdfTranslate',
  needModel: false,
})
