import type { Figure } from './figure'
import { measureParsedDocument } from './parsed-document'
import { measureQuickTranslate } from './quick-translate'
import { measureReadingModes } from './reading-modes'
import { measureTasks } from './tasks'

export async function measureTranslation(folder: string): Promise<Figure[]> {
  return [
    ...(await measureReadingModes(folder)),
    ...(await measureParsedDocument(folder)),
    ...(await measureTasks(folder)),
    ...(await measureQuickTranslate(folder)),
  ]
}
