// Creates a video project from a question about the user's documents. The request contains the documents' texts.
import type { KnowledgeBriefRequest, KnowledgeBriefResult } from '../../../bridge/video-projects'
import { generateSceneNarration } from '../assets/narration'
import { normalizeHyperframesTemplateId, type TemplateId } from '../composition/templates'
import { generateKnowledgeStoryboard } from '../storyboard/ai-storyboard'
import { buildFallbackKnowledgeStoryboard, KNOWLEDGE_URL } from '../storyboard/knowledge-storyboard'
import { clampSceneCount, videoDurationSeconds } from '../storyboard/scene-timing'
import { sourceDisplayName } from '../storyboard/source-name'
import { createProject, projectPaths, RENDER_SECTION, writeProject } from './new-project'
import { knowledgeProjectName } from './project-name'

const KIND = 'knowledge-brief'
/**
 * `writeProject` stores the brief under this name, and `briefPath` in the reply points to it. The
 * README text spells the name out, so a rename has to change that text too.
 */
const BRIEF_FILE = 'knowledge-brief.json'
const MAX_LISTED_FILES = 30

/**
 * Makes the storyboard first and the folder second, so that a failure up to that point has no
 * folder to clean up. Narration comes inside `createProject`, since it needs the project's path.
 * The files are written last, from the narrated storyboard.
 */
export async function createKnowledgeBriefProject(
  request: KnowledgeBriefRequest,
): Promise<KnowledgeBriefResult> {
  const query = request.query.trim()
  if (!query) throw new Error('Question is required.')

  const sceneCount = clampSceneCount(request.sceneCount)
  const durationSeconds = videoDurationSeconds(sceneCount)
  const stylePrompt = request.stylePrompt?.trim() ?? ''
  const templateId = normalizeHyperframesTemplateId(request.templateId)
  // Missing lists become empty ones, so the counts below are 0 and the brief still has these
  // fields.
  const { serviceId, modelId, files = [], documentContexts = [], retrievalHits = [] } = request
  const { retrievalStats = {}, embedding, rerank } = request
  // A question with no characters that a name can hold, such as `?!`, gives `knowledge-brief`
  // followed by the time.
  const name = knowledgeProjectName(query, KIND)

  // An error from the model can come back as `aiError` beside a storyboard. Here it doesn't stop
  // the creation, but goes into the brief and the reply.
  const { storyboard, aiUsed, aiError } = await generateKnowledgeStoryboard(
    {
      fallback: buildFallbackKnowledgeStoryboard(request, sceneCount),
      stylePrompt,
      sceneCount,
      templateId,
      serviceId,
      modelId,
    },
    request,
  )

  return createProject(name, async (project) => {
    // Returns a storyboard of its own. That one has to be written below, not the one passed in.
    const narration = await generateSceneNarration({
      projectPath: project.path,
      projectName: name,
      storyboard,
      enabled: request.enableNarration,
      pluginId: request.ttsPluginId,
      voice: request.ttsVoice,
      speed: request.ttsSpeed,
      language: request.ttsLanguage,
    })
    const { error: narrationError, assets: narrationAssets } = narration
    const createdAt = new Date().toISOString()
    // Spread into both `meta.json` and the reply, so that the two agree.
    const counts = {
      sourceCount: files.length,
      documentContextCount: documentContexts.length,
      retrievalHitCount: retrievalHits.length,
    }
    // Fields that are undefined, such as `aiError` after a success, are left out of the JSON.
    // `embedding` and `rerank` become `{}` instead, so their keys are present even when the
    // request had none.
    await writeProject(project, {
      files: {
        'meta.json': {
          id: name,
          name,
          createdAt,
          sourceTitle: query,
          kind: KIND,
          templateId,
          sceneCount,
          aiUsed,
          ...counts,
        },
        [BRIEF_FILE]: {
          kind: KIND,
          query,
          stylePrompt,
          durationSeconds,
          sceneCount,
          templateId,
          createdAt,
          aiUsed,
          aiError,
          serviceId,
          modelId,
          files,
          documentContexts,
          retrievalHits,
          retrievalStats,
          embedding: embedding ?? {},
          rerank: rerank ?? {},
          narrationEnabled: request.enableNarration === true,
          narrationPluginId: request.ttsPluginId,
          narrationVoice: request.ttsVoice,
          narrationAssets,
          narrationError,
        },
        'README.md': buildKnowledgeProjectReadme(name, request, templateId),
      },
      storyboard: narration.storyboard,
      composition: { templateId, url: KNOWLEDGE_URL, durationSeconds },
    })
    // Spreading an undefined value adds nothing, so the optional keys are absent from the reply
    // instead of being present without a value.
    return {
      ...projectPaths(project, BRIEF_FILE),
      templateId,
      sourceTitle: query,
      kind: KIND,
      aiUsed,
      ...(aiError && { aiError }),
      ...counts,
      ...(embedding && { embedding }),
      ...(rerank && { rerank }),
      narrationAssets,
      ...(narrationError && { narrationError }),
    }
  })
}

function buildKnowledgeProjectReadme(
  name: string,
  { query, files = [] }: KnowledgeBriefRequest,
  templateId: TemplateId,
): string {
  // With 45 files the list shows the first 30, while `sourceCount` in `meta.json` still says 45.
  const sources = files
    .slice(0, MAX_LISTED_FILES)
    .map((file) => `- ${sourceDisplayName(file)} (${file.fileId})`)
  return `# ${name}

This is a Sivu-generated Hyperframes Knowledge Brief project draft.

## Question

${query}

## Template

${templateId}

## Sources

${sources.join('\n') || '- No selected source metadata'}

## RAG Context

The brief was generated from Sivu's existing local retrieval pipeline. Review \`knowledge-brief.json\` and \`storyboard.json\` before rendering.

${RENDER_SECTION}`
}
