/*
 * Supplies the catalogue's descriptions, keyed by plugin id and then by language. The catalogue's
 * `entry` function shows the English text as the plain description and passes the whole record on
 * as the localized ones. Its type of permitted ids is derived from the keys here, so the two files
 * have to change together.
 */
import type { InterfaceLanguage } from '../../../base/interface-languages'
import type { LocalizedText } from '../../../bridge/plugins'

/**
 * A key is used as the plugin id and as part of the package's file name, so its spelling and case
 * matter, as in `mineruCloud`. A new built-in plugin needs its texts here before its entry
 * compiles. `satisfies` checks the texts without widening the keys to string, which would let
 * `entry` accept any id. It also demands a text for each interface language, so a new language is
 * a type error until it has been added to the plugins here. Korean is an optional extra, which is
 * why one plugin can have it alone.
 */
export const descriptions = {
  Qwen3TTS: {
    en: 'Speech synthesis, voice cloning and voice design in ten major languages, with emotion control, on the Qwen3-TTS model.',
    zh: '基于 Qwen3-TTS 模型的语音合成、声音克隆与音色设计，支持十种主要语言和情感控制。',
    zh_tw: '以 Qwen3-TTS 模型進行語音合成、聲音複製與音色設計，支援十種主要語言及情感控制。',
    ja: 'Qwen3-TTS モデルによる音声合成、声のクローンとデザイン。主要 10 言語と感情の調整に対応します。',
  },
  GoogleAI: {
    en: 'Fast text translation between many languages through Google Translate.',
    zh: '通过 Google 翻译快速翻译多种语言的文本。',
    zh_tw: '透過 Google 翻譯快速翻譯多種語言的文字。',
    ja: 'Google 翻訳で多言語のテキストをすばやく翻訳します。',
  },
  Kokoro: {
    en: 'English speech synthesis with Kokoro models. Not available on Windows.',
    zh: '基于 Kokoro 模型的英语语音合成，不支持 Windows。',
    zh_tw: '以 Kokoro 模型進行英語語音合成，不支援 Windows。',
    ja: 'Kokoro モデルによる英語の音声合成。Windows では利用できません。',
  },
  MicrosoftAI: {
    en: 'Translation and speech synthesis in many languages by Microsoft.',
    zh: '微软提供的多语言翻译与语音合成。',
    zh_tw: '微軟提供的多語言翻譯與語音合成。',
    ja: 'Microsoft による多言語の翻訳と音声合成。',
  },
  Ytdlp: {
    en: 'Downloads audio and video from YouTube, X and other sites, with a choice of formats and with subtitles.',
    zh: '从 YouTube、X 等网站下载音视频，可选择格式并下载字幕。',
    zh_tw: '從 YouTube、X 等網站下載影音，可選擇格式並下載字幕。',
    ja: 'YouTube や X などのサイトから音声と動画をダウンロードします。形式の選択と字幕の取得にも対応します。',
  },
  Whisper: {
    en: 'Speech recognition and transcription in many languages with Whisper models.',
    zh: '基于 Whisper 模型的多语言语音识别与转写。',
    zh_tw: '以 Whisper 模型進行多語言語音辨識與轉寫。',
    ja: 'Whisper モデルによる多言語の音声認識と書き起こし。',
    ko: 'Whisper 모델을 사용한 다국어 음성 인식 및 받아쓰기.',
  },
  Parakeet: {
    en: "Speech to text in many languages on NVIDIA's Parakeet model.",
    zh: '基于 NVIDIA Parakeet 模型的多语言语音转文字。',
    zh_tw: '以 NVIDIA Parakeet 模型進行多語言語音轉文字。',
    ja: 'NVIDIA の Parakeet モデルによる多言語の書き起こし。',
  },
  PDF2ZH: {
    en: 'Translates PDFs and keeps their page layout, with several AI providers and languages.',
    zh: '翻译 PDF 并保留页面排版，支持多种 AI 服务和语言。',
    zh_tw: '翻譯 PDF 並保留版面配置，支援多種 AI 服務與語言。',
    ja: 'レイアウトを保ったまま PDF を翻訳します。複数の AI サービスと言語に対応します。',
  },
  mineruCloud: {
    en: "Converts PDFs to Markdown through the MinerU cloud service's lightweight interface.",
    zh: '通过 MinerU 云服务的轻量接口将 PDF 转换为 Markdown。',
    zh_tw: '透過 MinerU 雲端服務的輕量介面將 PDF 轉換為 Markdown。',
    ja: 'MinerU クラウドサービスの軽量 API で PDF を Markdown に変換します。',
  },
  PDF2MD: {
    en: 'Converts PDFs to Markdown, with structured intermediate files.',
    zh: '将 PDF 转换为 Markdown，并生成结构化的中间文件。',
    zh_tw: '將 PDF 轉換為 Markdown，並產生結構化的中繼檔案。',
    ja: 'PDF を Markdown に変換し、構造化された中間ファイルも出力します。',
  },
} satisfies Record<string, Record<InterfaceLanguage, string> & LocalizedText>
