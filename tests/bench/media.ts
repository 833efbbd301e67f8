/*
 * Runs the three media measurements strictly one after another in the same folder, and joins their
 * figures into one list.
 */
import type { Figure } from './figure'
import { measureMediaBurning } from './media-burning'
import { measureMediaEditing } from './media-editing'
import { measureMediaPieces } from './media-pieces'

export async function measureMedia(folder: string): Promise<Figure[]> {
  return [
    ...(await measureMediaEditing(folder)),
    ...(await measureMediaPieces(folder)),
    ...(await measureMediaBurning(folder)),
  ]
}
