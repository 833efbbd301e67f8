/*
 * Runs the four media benchmarks one after another on the same folder and joins their figures into
 * one list, playing first and burning last.
 */
import type { Figure } from '../figure'
import { measureMediaBurning } from './media-burning'
import { measureMediaEditing } from './media-editing'
import { measureMediaPieces } from './media-pieces'
import { measureMediaPlaying } from './media-playing'

export async function measureMedia(folder: string): Promise<Figure[]> {
  return [
    ...(await measureMediaPlaying(folder)),
    ...(await measureMediaEditing(folder)),
    ...(await measureMediaPieces(folder)),
    ...(await measureMediaBurning(folder)),
  ]
}
