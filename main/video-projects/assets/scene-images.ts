// Gives each scene a picture: the user's, else one of the website's, else one that an AI service makes.
import { messageOf, textOf } from '../../../base/values'
import type { SceneImageAsset } from '../../../bridge/video-projects'
import { listAgentServices } from '../../agent'
import { appLogger } from '../../host'
import { resolveImageService } from '../storyboard/service-choice'
import type { Storyboard, StoryboardScene } from '../storyboard/storyboard'
import { twoDigits } from '../text'
import type { WebsiteContent } from '../website/website-content'
import { downloadImage } from './download-image'
import { buildSceneImagePrompt, generateSceneImage } from './generate-image'
import { copyManualImage, writeProjectAsset } from './project-assets'

/**
 * Without an `imageMode` it is 'auto', which tries the website and then the AI service. 'generate'
 * skips the website, and other modes use only the user's pictures.
 */
interface SceneImagesRequest {
  assetsPath: string
  source: WebsiteContent
  storyboard: Storyboard
  stylePrompt: string
  imageMode?: string
  imageServiceId?: string
  imageModelId?: string
  manualImagePaths?: string[]
}

/**
 * An `imageError` doesn't mean that there are no pictures: those placed before it are in the
 * storyboard and the assets.
 */
export interface SceneImagesResult {
  storyboard: Storyboard
  assets: SceneImageAsset[]
  imageError?: string
}

/** Throws only when one of the user's pictures can't be read or stored. */
export async function prepareSceneImages(request: SceneImagesRequest): Promise<SceneImagesResult> {
  const { assetsPath, storyboard, source, imageMode = 'auto', manualImagePaths = [] } = request
  const scenes = new IllustratedScenes(storyboard.scenes)
  // A path belongs to the scene at the same position. Paths beyond the last scene are ignored.
  for (const [index, path] of manualImagePaths.slice(0, scenes.all.length).entries()) {
    // For a missing file the path is undefined and nothing is placed, so the scene stays open for
    // the next steps.
    scenes.place(index, 'manual', await copyManualImage(path, assetsPath, index))
  }
  if (imageMode === 'auto') await addWebsiteImages(scenes, source, assetsPath)
  // Must come after the website's pictures. When those fill all scenes, a missing model is no
  // error.
  const isGenerating = ['auto', 'generate'].includes(imageMode) && scenes.withoutImage.length > 0
  const imageError = isGenerating ? await addGeneratedImages(scenes, request) : undefined
  return {
    storyboard: { ...storyboard, scenes: scenes.all },
    assets: scenes.assets,
    ...(imageError && { imageError }),
  }
}

/**
 * The state that the three sources share. Each asks which scenes are still open and fills them
 * through `place`, so the order of the calls is the order of preference.
 */
class IllustratedScenes {
  readonly all: StoryboardScene[]
  readonly assets: SceneImageAsset[] = []

  constructor(scenes: StoryboardScene[]) {
    // Copies, because `place` writes into the scenes and the caller's storyboard must stay as it
    // was.
    this.all = scenes.map((scene) => ({ ...scene }))
  }

  /** The indexes of the scenes that have no picture yet. */
  get withoutImage(): number[] {
    // A new array each time, so a loop over it isn't disturbed when `place` fills scenes
    // meanwhile. A scene that arrives with a picture counts as filled.
    return [...this.all.keys()].filter((index) => !this.all[index]?.imagePath)
  }

  /**
   * Updates the scene and the list of assets together, so that they agree. Without a path it does
   * nothing, which lets callers pass on a failed attempt unchecked.
   */
  place(sceneIndex: number, source: SceneImageAsset['source'], relativePath?: string, prompt?: string) {
    const scene = this.all[sceneIndex]
    if (!scene || !relativePath) return
    Object.assign(scene, {
      imagePath: relativePath,
      imageSource: source,
      ...(prompt && { imagePrompt: prompt }),
    })
    this.assets.push({ sceneIndex, relativePath, source, ...(prompt && { prompt }) })
  }
}

/** Each address is tried once; a scene gets the next that works. */
async function addWebsiteImages(scenes: IllustratedScenes, source: WebsiteContent, assetsPath: string) {
  // One iterator for all scenes, so that each goes on where the last one stopped. If addresses 1
  // to 4 fail, the first open scene gets number 5 and the next starts at 6.
  const images = source.imageUrls.entries()
  for (const sceneIndex of scenes.withoutImage) {
    let path: string | undefined
    while (!path) {
      const next = images.next()
      // No addresses are left, so the remaining scenes stay open.
      if (next.done) return
      const [index, url] = next.value
      path = await downloadWebsiteImage({ url, page: source.url, index }, assetsPath)
    }
    scenes.place(sceneIndex, 'website', path)
  }
}

/** Never rejects. */
async function downloadWebsiteImage(
  { url, page, index }: { url: string; page: string; index: number },
  assetsPath: string,
): Promise<string | undefined> {
  try {
    const image = await downloadImage(url, page)
    // The number is that of the address, not of the scene. Without a picture the name isn't used.
    const name = `source-${twoDigits(index + 1)}${image?.extension}`
    return image && (await writeProjectAsset(assetsPath, 'source-images', name, image.bytes))
  } catch (error) {
    // A failure to store the picture ends up here too, and the caller moves on to the next
    // address.
    appLogger.warn('Failed to download website image:', error)
    return undefined
  }
}

/** Returns the error that ended it early, if any. The pictures that were created before stay. */
async function addGeneratedImages(
  scenes: IllustratedScenes,
  { assetsPath, source, stylePrompt, imageServiceId, imageModelId }: SceneImagesRequest,
): Promise<string | undefined> {
  if (!textOf(imageServiceId) || !textOf(imageModelId)) return 'Image generation model is not configured.'
  try {
    const choice = resolveImageService(await listAgentServices(), imageServiceId, imageModelId)
    // One picture at a time. The first error ends the loop, and the scenes after it stay without
    // one.
    for (const index of scenes.withoutImage) {
      const prompt = buildSceneImagePrompt(source, scenes.all[index] as StoryboardScene, stylePrompt)
      const bytes = await generateSceneImage(choice, prompt)
      const name = `scene-${twoDigits(index + 1)}.png`
      // When the service named an address without a usable picture, there are no bytes. The scene
      // then stays empty, and the loop goes on without an error.
      const path = bytes && (await writeProjectAsset(assetsPath, 'generated-images', name, bytes))
      scenes.place(index, 'generated', path, prompt)
    }
    return undefined
  } catch (error) {
    appLogger.warn('Scene image generation failed:', error)
    return messageOf(error) || 'Scene image generation failed.'
  }
}
