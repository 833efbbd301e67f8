/*
 * Serves the reading and writing of a PDF translation as two operations. `read` must finish first,
 * since `write` uses the instance it stores.
 */
import { serve } from '../common/child/serve'
import { PdfTranslation } from './pdf-translation'

let translation: PdfTranslation

export const operations = {
  async read(...args: Parameters<typeof PdfTranslation.read>) {
    translation = await PdfTranslation.read(...args)
    const { sources, pageRanges } = translation
    return { sources, pageRanges }
  },
  write: (...args: Parameters<PdfTranslation['write']>) => translation.write(...args),
}

serve(operations)
