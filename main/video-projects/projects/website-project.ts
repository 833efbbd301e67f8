// Creates a video project from a web address.
import { join } from 'node:path'
import type { WebsiteProjectResult, WebsiteVideoRequest } from '../../../bridge/video-projects'
import { appLogger, hostSettings } from '../../host'
import { generateSceneNarration } from '../assets/narration'
import { prepareSceneImages } from '../assets/scene-images'
import { normalizeHyperframesTemplateId, type TemplateId } from '../composition/templates'
import { runHyperframesCli } from '../runtime/cli-run'
import { findVideoTool } from '../runtime/tool-process'
import { generateWebsiteStoryboard } from '../storyboard/ai-storyboard'
import { clampSceneCount, videoDurationSeconds } from '../storyboard/scene-timing'
import { buildFallbackWebsiteStoryboard } from '../storyboard/website-storyboard'
import { fetchWebsiteContent } from '../website/fetch-website'
import { createProject, projectPaths, RENDER_SECTION, writeProject } from './new-project'
import { websiteProjectName } from './project-name'

const KIND = 'website-to-video'
const BRIEF_FILE = 'website-to-video.brief.json'
/**
 * 180,000 ms are 3 minutes. After that `runHyperframesCli` stops the process.
 */
const CAPTURE_TIMEOUT_MS = 180_000

/**
 * Works from cheap checks to costly steps: address, tool, page content and storyboard, and then,
 * inside the new folder, pictures, narration and capture. Each storyboard replaces the one before
 * it: the pictures' version goes to the narration, and the narration's version is written.
 * Problems that come back as error fields are recorded and don't end the creation, while anything
 * thrown does.
 */
export async function createWebsiteVideoProject(request: WebsiteVideoRequest): Promise<WebsiteProjectResult> {
  const url = request.url.trim()
  if (!/^https?:\/\//i.test(url)) throw new Error('URL must start with http:// or https://')
  const address = new URL(url).href
  // The capture needs the tool. If it is missing, no money may be spent on texts, pictures and speech.
  await findVideoTool()

  const sceneCount = clampSceneCount(request.sceneCount)
  const durationSeconds = videoDurationSeconds(sceneCount)
  const stylePrompt = request.stylePrompt?.trim() ?? ''
  const templateId = normalizeHyperframesTemplateId(request.templateId)
  // The default only replaces a missing mode. Any other text is passed on as it is.
  const { serviceId, modelId, imageMode = 'auto', imageServiceId, imageModelId, manualImagePaths } = request
  const name = websiteProjectName(url)

  // The content can carry a `fetchError`, which is saved and returned with the project instead of
  // ending the creation here.
  const source = await fetchWebsiteContent(url)
  const fallback = buildFallbackWebsiteStoryboard(url, stylePrompt, sceneCount, source)
  const { storyboard, aiUsed, aiError } = await generateWebsiteStoryboard(
    { fallback, stylePrompt, sceneCount, templateId, serviceId, modelId },
    source,
  )

  // The folder exists from here on. If a step below throws, `createProject` deletes it, together
  // with pictures and speech already stored in it.
  return createProject(name, async (project) => {
    const images = await prepareSceneImages({
      assetsPath: project.assetsPath,
      source,
      storyboard,
      stylePrompt,
      imageMode,
      imageServiceId,
      imageModelId,
      manualImagePaths,
    })
    // Gets the storyboard that came back from the pictures' step. With the earlier one, that
    // step's changes would be lost from the page.
    const narration = await generateSceneNarration({
      projectPath: project.path,
      projectName: name,
      storyboard: images.storyboard,
      enabled: request.enableNarration,
      pluginId: request.ttsPluginId,
      voice: request.ttsVoice,
      speed: request.ttsSpeed,
      language: request.ttsLanguage,
    })
    // Runs inside the project's folder, so it can't move in front of `createProject`. A failed
    // capture only fills `capture.error`, but a tool that can't start throws and so removes the
    // project.
    const capture = await captureWebsite(address, project.path)

    const { fetchError } = source
    const { imageError, assets: imageAssets } = images
    const { error: narrationError, assets: narrationAssets } = narration
    const createdAt = new Date().toISOString()
    // `capturePath` is recorded after a failed capture too, so it doesn't prove that the folder
    // exists; `captureError` in the brief tells the two cases apart.
    await writeProject(project, {
      files: {
        'meta.json': {
          id: name,
          name,
          createdAt,
          sourceUrl: url,
          sourceTitle: source.title,
          kind: KIND,
          templateId,
          sceneCount,
          capturePath: capture.path,
          aiUsed,
          imageAssets,
        },
        'source-content.json': source,
        [BRIEF_FILE]: {
          kind: KIND,
          url,
          title: source.title,
          description: source.description,
          stylePrompt,
          durationSeconds,
          sceneCount,
          templateId,
          createdAt,
          fetchedAt: source.fetchedAt,
          fetchError,
          capturePath: capture.path,
          captureError: capture.error,
          aiUsed,
          aiError,
          serviceId,
          modelId,
          imageMode,
          imageServiceId,
          imageModelId,
          imageAssets,
          imageError,
          narrationEnabled: request.enableNarration === true,
          narrationPluginId: request.ttsPluginId,
          narrationVoice: request.ttsVoice,
          narrationAssets,
          narrationError,
          officialGuide: hostSettings().videoGuideUrl,
        },
        'README.md': buildWebsiteProjectReadme(name, url, templateId),
      },
      storyboard: narration.storyboard,
      composition: { templateId, url, durationSeconds },
    })
    // The error keys are only present when there is an error, so a caller can test for the key or
    // for its value.
    return {
      ...projectPaths(project, BRIEF_FILE),
      assetsPath: project.assetsPath,
      sourceContentPath: join(project.path, 'source-content.json'),
      capturePath: capture.path,
      templateId,
      sourceTitle: source.title,
      ...(fetchError && { fetchError }),
      ...(capture.error && { captureError: capture.error }),
      aiUsed,
      ...(aiError && { aiError }),
      imageAssets,
      ...(imageError && { imageError }),
      narrationAssets,
      ...(narrationError && { narrationError }),
    }
  })
}

/** Saves screenshots and texts of the page for people who edit the project. Throws only when the tool can't run. */
async function captureWebsite(address: string, project: string): Promise<{ path: string; error?: string }> {
  const path = join(project, 'capture')
  // Without a `task` the output is only collected, not sent as events. A run that was stopped by
  // the timeout is judged by its exit code below, like any other.
  const { code, stdout, stderr } = await runHyperframesCli({
    args: ['capture', address, '--output', path, '--max-screenshots', '6', '--json'],
    cwd: project,
    timeoutMs: CAPTURE_TIMEOUT_MS,
  })
  if (code === 0) return { path }
  // Output on stdout only counts when stderr is blank.
  const output = stderr.trim() || stdout.trim()
  appLogger.warn('Hyperframes capture failed:', output)
  // A process ended by a signal has no exit code. If it also printed nothing, the message ends
  // with "code unknown".
  return { path, error: output || `Hyperframes capture failed with code ${code ?? 'unknown'}` }
}

/**
 * A function, so that the guide's address is read from the settings when the project is written,
 * not when the module loads.
 */
const buildWebsiteProjectReadme = (name: string, url: string, templateId: TemplateId): string =>
  `# ${name}

This is a Sivu-generated Hyperframes Website-to-Video project draft.

## Source

${url}

## Template

${templateId}

## Hyperframes Workflow

The project is a Sivu-generated Hyperframes composition. The selected template controls layout, motion, image placement, and visual treatment.

Reference guide:
${hostSettings().videoGuideUrl}

## Next Steps

1. Review or edit \`storyboard.json\`.
2. Replace or add scene images in \`assets/\` when needed.
3. Add voiceover audio and timing if required.
4. Render with Hyperframes CLI from the Sivu Hyperframes window.

${RENDER_SECTION}`
