/*
 * Runs four groups of measurements one after another in the same folder, so that they don't
 * compete for the machine, and joins their figures into one list in that order.
 */
import { measureParsedDocument } from './ai/parsed-document'
import type { Figure } from './figure'
import { measureReadingModes } from './pdf/reading-modes'
import { measureQuickTranslate } from './quick-translate'
import { measureTasks } from './tasks'

export async function measureTranslation(folder: string): Promise<Figure[]> {
  return [
    ...(await measureReadingModes(folder)),
    ...(await measureParsedDocument(folder)),
    ...(await measureTasks(folder)),
    ...(await measureQuickTranslate(folder)),
  ]
}
