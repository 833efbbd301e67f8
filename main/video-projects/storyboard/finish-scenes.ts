import { sceneDurations } from './scene-timing'
import type { StoryboardScene } from './storyboard'

export type SceneText = Omit<StoryboardScene, 'durationSeconds'>

/**
 * Adds scenes before the last one, or removes scenes at the end, to get the wanted number, and sets their durations.
 */
export function finishScenes(
  scenes: SceneText[],
  sceneCount: number,
  makeMore: (position: number) => SceneText,
): StoryboardScene[] {
  const all = [...scenes]
  while (all.length < sceneCount) all.splice(-1, 0, makeMore(all.length))
  return timeScenes(all.slice(0, sceneCount), sceneCount)
}

/** Sets the durations for the requested number of scenes, even if a model has written fewer. */
export function timeScenes(scenes: SceneText[], requestedCount: number): StoryboardScene[] {
  const durations = sceneDurations(requestedCount)
  return scenes.map(({ id, ...scene }, index) => ({ id, durationSeconds: durations[index] ?? 0, ...scene }))
}

/** Joins the detail lines, without the missing ones. */
export const detailLines = (lines: (string | undefined)[]): string => lines.filter(Boolean).join('\n')
