// The parameters that the panels of a PDF hand to the reader or the batch dialog that shows them.
import type { PageRange } from '../../../base/pdf/page-selection'

export const PDF_TRANSLATE_PLUGIN_ID = 'PDF2ZH'

/** The `config` of a translate task. */
export type PdfTranslateParams = {
  provider: string
  /** Null for the plugin's default model. */
  model: string | null
  targetLang: string
  sourceLang: string
  /** The page range as the user typed it; empty for all pages. */
  pageRange: string
  prompt: string
  glossary: string
  useGlossary: boolean
  forceRetranslate: boolean
  translatePlugin: string
  translateId: string
  isPlugin: true
  signalId: string
}

export interface PdfTranslateViewParams {
  fileId: string | undefined
  lang: { label: string; value: string }
  /** The provider. */
  pluginId: string
  translateId: string
  /** The bilingual file. */
  path: string | undefined
  isPlugin: boolean
  isAbsPath: boolean | undefined
}

/** The `config` of a toMd task. */
export type PdfParseTaskConfig = {
  pluginId: string
  isOcr: boolean
  /** Counted from 1. Empty for all pages. */
  pageRanges: PageRange[]
}
