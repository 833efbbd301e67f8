// Reads the scenes in a model's answer, which can contain anything.
import { isRecord } from '../../../base/values'
import { firstText, normalizeSourceText, truncateText } from '../text'
import { type SceneText, timeScenes } from './finish-scenes'
import type { StoryboardScene } from './storyboard'

/**
 * Equals the lower bound of `clampSceneCount`, so a complete answer to the smallest request can
 * still pass.
 */
const MIN_SCENES = 3

/** Returns the fallback's scenes when the answer has too few usable ones. */
export function normalizeStoryboardScenes(
  answer: unknown,
  fallback: StoryboardScene[],
  sceneCount: number,
): StoryboardScene[] {
  // An answer of the wrong shape becomes an empty list, which leads to the fallback scenes instead
  // of an exception.
  const entries = isRecord(answer) && Array.isArray(answer.scenes) ? answer.scenes : []
  // An entry that isn't an object becomes an empty one instead of being removed, so later entries
  // keep their index and are still paired with the fallback scene at the same position.
  const scenes = entries
    .slice(0, sceneCount)
    .map((entry, index) => normalizeScene(isRecord(entry) ? entry : {}, index, fallback[index]))
    .filter(({ title, voiceover, detail }) => title || voiceover || detail)
  return timeScenes(scenes.length >= MIN_SCENES ? scenes : fallback.slice(0, sceneCount), sceneCount)
}

/**
 * Copies known fields only. A model's own `durationSeconds` is lost here, and `timeScenes` sets
 * the timing.
 */
function normalizeScene(
  entry: Record<string, unknown>,
  index: number,
  fallback?: StoryboardScene,
): SceneText {
  const cut = (limit: number, ...texts: unknown[]) => truncateText(firstText(...texts), limit)
  // This field has no fallback: without a usable value the scene gets no `stat` property at all.
  const stat = cut(80, entry.stat)
  return {
    id: firstText(entry.id, `scene-${index + 1}`)
      .replace(/[^\w-]/g, '-')
      .toLowerCase(),
    title: cut(92, entry.title, fallback?.title, `Scene ${index + 1}`),
    voiceover: cut(260, entry.voiceover, entry.narration, fallback?.voiceover),
    visual: cut(180, entry.visual, entry.visualDirection, fallback?.visual),
    detail: detailOf(entry, fallback),
    ...(stat && { stat }),
  }
}

/** An empty list of bullets is valid and isn't replaced by the fallback. */
function detailOf(
  { bullets, detail, subtitle }: Record<string, unknown>,
  fallback?: StoryboardScene,
): string {
  // An unusable bullet leaves an empty line: "Fast", null and "Local" become "Fast\n\nLocal".
  if (Array.isArray(bullets)) return bullets.map((bullet) => truncateText(bullet, 100)).join('\n')
  const own = [detail, subtitle].map(normalizeSourceText).find(Boolean)
  return own ? truncateText(own, 360) : (fallback?.detail ?? '')
}
