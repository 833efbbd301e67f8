// Determines how many scenes a video has, and how long each lasts.
import { clamp, range } from 'es-toolkit'

const DEFAULT_SCENE_COUNT = 5

export const clampSceneCount = (requested: unknown): number =>
  clamp(Math.round(Number(requested)) || DEFAULT_SCENE_COUNT, 3, 12)

function secondsPerScene(sceneCount: number): number {
  if (sceneCount <= 4) return 9
  return sceneCount <= 7 ? 8 : 7
}

export const videoDurationSeconds = (sceneCount: number): number => sceneCount * secondsPerScene(sceneCount)

/** The last scene is a second shorter than the others. */
export function sceneDurations(sceneCount: number): number[] {
  const seconds = secondsPerScene(sceneCount)
  return range(sceneCount).map((index) => (index === sceneCount - 1 ? Math.max(6, seconds - 1) : seconds))
}
