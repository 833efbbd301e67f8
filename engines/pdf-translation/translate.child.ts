import { serve } from '../common/child/serve'
import { PdfTranslation } from './pdf-translation'

let translation: PdfTranslation

export const operations = {
  /** Returns the texts to translate. */
  async read(...args: Parameters<typeof PdfTranslation.read>) {
    translation = await PdfTranslation.read(...args)
    return translation.sources
  },
  write: (...args: Parameters<PdfTranslation['write']>) => translation.write(...args),
}

serve(operations)
