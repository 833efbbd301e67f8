/*
 * Declares the engine to the rest of the program: an id, a title and a description in four
 * languages, the category under which it is listed, and that it needs no model.
 */
import { defineManifest } from '../common/manifest'

export default defineManifest({
  pluginId: 'PDF2MD',
  title: {
    en: 'PDF to Markdown',
    zh: 'PDF 转 Markdown',
    zh_tw: 'PDF 轉 Markdown',
    ja: 'PDF を Markdown に変換',
  },
  description: {
    en: 'Turns a PDF or a scan into Markdown in reading order, with its figures and tables. Formulas become pictures. Nothing leaves this computer.',
    zh: '按阅读顺序把 PDF 或扫描件转成 Markdown，保留插图和表格，公式存为图片。任何内容都不会离开本机。',
    zh_tw:
      '依閱讀順序把 PDF 或掃描檔轉成 Markdown，保留插圖與表格，公式存成圖片。任何內容都不會離開這台電腦。',
    ja: 'PDF やスキャンを、図表を含めて読む順に Markdown へ変換します。数式は画像になります。データは外部に送信されません。',
  },
  category: 'pdfParse',
  needModel: false,
})
