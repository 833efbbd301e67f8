// The plan of a video, as it is stored in "storyboard.json".
import type { SceneImageAsset } from '../../../bridge/video-projects'
import type { WebsiteContent } from '../website/website-content'

export interface StoryboardScene {
  id: string
  durationSeconds: number
  title: string
  voiceover: string
  /** What the scene shows. */
  visual: string
  /** One point per line. */
  detail: string
  stat?: string
  /** Relative to the project's folder, like `audioPath`. */
  imagePath?: string
  imageSource?: SceneImageAsset['source']
  imagePrompt?: string
  audioPath?: string
  audioSource?: 'tts'
}

export interface Storyboard {
  sourceUrl: string
  sourceTitle: string
  sourceDescription: string
  fetchedAt: string
  fetchError?: string
  durationSeconds: number
  format: '16:9'
  scenes: StoryboardScene[]
  stylePrompt: string
  source: WebsiteContent
  /** The service and model that have written it. */
  ai?: { serviceId: string; modelId: string; generatedAt: string }
}

/** The start of each scene, in seconds from the start of the video. */
export function sceneStarts(scenes: readonly StoryboardScene[]): number[] {
  let start = 0
  return scenes.map(({ durationSeconds }) => {
    start += durationSeconds
    return start - durationSeconds
  })
}
