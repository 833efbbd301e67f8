import type { Figure } from './figure'
import { measureTasks } from './tasks'

export async function measureTranslation(folder: string): Promise<Figure[]> {
  return measureTasks(folder)
}
