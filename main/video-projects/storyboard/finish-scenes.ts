import { sceneDurations } from './scene-timing'
import type { StoryboardScene } from './storyboard'

export type SceneText = Omit<StoryboardScene, 'durationSeconds'>

/** Adds scenes before the last one while there are too few, drops those at the end that are too many, and times all. */
export function finishScenes(
  scenes: SceneText[],
  sceneCount: number,
  makeMore: (position: number) => SceneText,
): StoryboardScene[] {
  const all = [...scenes]
  while (all.length < sceneCount) all.splice(-1, 0, makeMore(all.length))
  return timeScenes(all.slice(0, sceneCount), sceneCount)
}

/** A model may write fewer scenes than were asked for. Each still lasts as long as planned. */
export function timeScenes(scenes: SceneText[], requestedCount: number): StoryboardScene[] {
  const durations = sceneDurations(requestedCount)
  return scenes.map(({ id, ...scene }, index) => ({ id, durationSeconds: durations[index] ?? 0, ...scene }))
}

/** Detail lines, without the missing ones. */
export const detailLines = (lines: (string | undefined)[]): string => lines.filter(Boolean).join('\n')
