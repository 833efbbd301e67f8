/*
 * Holds the messages that PDF translation shows to the user, each in English, simplified and
 * traditional Chinese, and Japanese. Plain entries are fixed, while those that name a language
 * code, a font's language or a failure are functions that build all four versions at once. A new
 * message needs the same four keys.
 */
import { languageName } from '../common/text'

export const texts = {
  noService: {
    en: 'PDF translation needs an AI service; set one up in the settings and choose it.',
    zh: 'PDF 翻译需要 AI 服务，请先在设置中添加并选择一个。',
    zh_tw: 'PDF 翻譯需要 AI 服務，請先在設定中新增並選擇一個。',
    ja: 'PDF の翻訳には AI サービスが必要です。設定で追加してから選択してください。',
  },
  unknownLanguage: (code: string) => ({
    en: `Sivu doesn't translate PDFs into "${code}"; choose a language from the list.`,
    zh: `Sivu 无法把 PDF 翻译成“${code}”，请从列表中选择语言。`,
    zh_tw: `Sivu 無法把 PDF 翻譯成「${code}」，請從清單中選擇語言。`,
    ja: `PDF を「${code}」に翻訳することはできません。一覧から言語を選んでください。`,
  }),
  // Takes a language tag, not a name. Each version uses the language's name in its own language,
  // so `languageName` has to supply all four.
  noFont(tag: string) {
    const name = languageName(tag)
    return {
      en: `This computer has no font for ${name.en}; install one, such as Noto, and try again.`,
      zh: `本机没有${name.zh}字体，请安装一种（例如 Noto）后重试。`,
      zh_tw: `這台電腦沒有${name.zh_tw}字型，請安裝一種（例如 Noto）後再試一次。`,
      ja: `このコンピューターには${name.ja}のフォントがありません。Noto などをインストールしてから、もう一度お試しください。`,
    }
  },
  noText: {
    en: 'These pages have no text to translate; for a scan, use "PDF to Markdown" and translate its result.',
    zh: '这些页面没有可翻译的文字；如果是扫描件，请先使用“PDF 转 Markdown”，再翻译其结果。',
    zh_tw: '這些頁面沒有可翻譯的文字；如果是掃描檔，請先使用「PDF 轉 Markdown」，再翻譯其結果。',
    ja: 'これらのページには翻訳できるテキストがありません。スキャンの場合は「PDF を Markdown に変換」を使い、その結果を翻訳してください。',
  },
  sameFile: {
    en: 'The translation would replace the original; choose another name for it.',
    zh: '译文会覆盖原文件，请换一个名称。',
    zh_tw: '譯文會覆寫原始檔案，請換一個名稱。',
    ja: '翻訳が元のファイルを上書きしてしまいます。別の名前を選んでください。',
  },
  incompleteReply: {
    en: 'The model left out paragraphs twice; try again, or choose another model.',
    zh: '模型两次遗漏了段落，请重试或更换模型。',
    zh_tw: '模型兩次遺漏了段落，請再試一次或更換模型。',
    ja: 'モデルが段落を 2 回続けて省略しました。もう一度試すか、別のモデルを選んでください。',
  },
  // `words` appears unchanged in all four versions, so it isn't translated here. The text also
  // promises that a new try keeps the finished part, which ties it to how an interrupted run is
  // resumed.
  serviceFailed: (words: string) => ({
    en: `The AI service failed (${words}); check it and try again, which goes on where this run ended.`,
    zh: `AI 服务出错（${words}），请检查后重试，已完成的部分不会重新翻译。`,
    zh_tw: `AI 服務發生錯誤（${words}），請檢查後再試一次，已完成的部分不會重新翻譯。`,
    ja: `AI サービスでエラーが発生しました（${words}）。確認してから再試行すると、続きから翻訳します。`,
  }),
}
