// Runs a generation request from the workbench: a need, a workflow and a set of outputs become a group of pages, in up
// to three steps. Each step is stored when it is finished.
import { compact, uniq } from 'es-toolkit'
import { cutText } from '../../../../base/cut-text'
import { generatepid } from '../../../common/ids'
import {
  type GenerationRequest,
  getLearningWorkflowDefinition,
  getSortedWeakNodes,
  inferLearningTargets,
  type LearningWorkflowDefinition,
  normalizeGenerationRequest,
  type WikiRecord,
} from '../../record'
import { addRequestPages } from '../../store/pages'
import type { ReadyFile } from '../../store/sources'
import type { GenerationOptions, GenerationResult } from '../../store/types'
import { retrieveHits, type SourceAsker } from '../asking'
import { type BookReadings, buildLearningSourceBriefs } from '../book/source-briefs'
import { diagnose } from '../diagnosis/diagnose'
import { generatePractice } from '../practice/generate-practice'
import { askSections } from './ask-sections'
import { buildSectionRecords } from './section-records'

const MAX_TITLE_CHARS = 24
/**
 * generatePractice runs with its default of two questions for each node, so four nodes give at
 * most eight questions.
 */
const MAX_TRAINED_NODES = 4

/**
 * Used when the workflow also builds briefs from the books. Each count is higher than in
 * PASSAGE_LIMITS and the threshold is lower, so more and weaker matches get through.
 */
const BOOK_LIMITS = {
  topKPerFile: 10,
  maxChunksPerFile: 8,
  maxChunksTotal: 48,
  similarityThreshold: 0.08,
  maxHits: 36,
}
const PASSAGE_LIMITS = {
  topKPerFile: 8,
  maxChunksPerFile: 6,
  maxChunksTotal: 36,
  similarityThreshold: 0.12,
  maxHits: 28,
}

interface Generation {
  asker: SourceAsker & { options: GenerationOptions }
  files: ReadyFile[]
  workflow: LearningWorkflowDefinition
  request: GenerationRequest
}

/**
 * Stores the request before any page is made, since the last change looks it up by requestId and
 * updates only what it finds.
 */
export async function runGeneration(
  asker: Generation['asker'],
  files: ReadyFile[],
): Promise<GenerationResult> {
  const { job, options } = asker
  const workflow = getLearningWorkflowDefinition(options.workflowId)
  const request = createRequest(options, workflow, files)
  const { requestId, targetIds, sourceFileIds, createdAt } = request
  // Both lastRun values are built from these fields. The run takes its id and start time from the
  // request, so the two can be matched.
  const run = {
    runId: requestId,
    runType: 'generation',
    startedAt: createdAt,
    fileIds: sourceFileIds,
  } as const
  await job.change((wiki) => ({
    ...wiki,
    generationRequests: [request, ...wiki.generationRequests],
    lastRun: { ...run, status: 'running', processedCount: 0, failedCount: 0 },
  }))

  const { pageIds, notes, unreadCount } = await generatePages({ asker, files, workflow, request })
  if (pageIds.length === 0) throw new Error('没有生成可用的小节内容。')
  const finishedAt = Date.now()
  // generatePractice stores a lastRun of its own on the way, so the whole run is written again
  // here, not just its new status. Notes that join to an empty string are stored as undefined.
  await job.change((wiki) => ({
    ...wiki,
    generationRequests: wiki.generationRequests.map((one) =>
      one.requestId === requestId
        ? {
            ...one,
            status: 'completed',
            generatedPageIds: pageIds,
            updatedAt: finishedAt,
            note: notes.join('') || undefined,
          }
        : one,
    ),
    lastRun: {
      ...run,
      status: 'completed',
      finishedAt,
      processedCount: pageIds.length,
      failedCount: unreadCount,
      message: 'Generation completed',
    },
  }))
  // The list isn't empty here, so pageId is set. It is the first page in the order diagnosis,
  // sections, practice pack.
  return { requestId, pageIds, pageId: pageIds[0], targetIds }
}

function createRequest(
  { title = '', prompt, targetIds = [] }: GenerationOptions,
  workflow: LearningWorkflowDefinition,
  files: ReadyFile[],
): GenerationRequest {
  const now = Date.now()
  const inferredIds = [...workflow.recommendedTargets, ...inferLearningTargets({ prompt })]
  // Inferred targets count only when the options name none. If the workflow recommends review_plan
  // and the prompt suggests practice and review_plan, the request gets review_plan and practice,
  // each once.
  const chosenIds = compact(uniq(targetIds.length > 0 ? targetIds : inferredIds))
  // A title of spaces falls through to the shortened prompt, and an empty prompt to the fixed
  // title.
  return normalizeGenerationRequest({
    requestId: generatepid(),
    title: title.trim() || cutText(prompt.trim(), MAX_TITLE_CHARS) || '学习生成',
    prompt,
    workflowId: workflow.id,
    workflowLabel: workflow.label,
    sourceStrategy: workflow.sourceStrategy,
    targetIds: chosenIds.length > 0 ? chosenIds : workflow.recommendedTargets,
    sourceFileIds: files.map(({ fileId }) => fileId),
    status: 'running',
    createdAt: now,
    updatedAt: now,
  })
}

type GeneratedPages = Pick<BookReadings, 'notes' | 'unreadCount'> & { pageIds: string[] }

/**
 * The steps run one after the other because a later one may use what an earlier one stored, and
 * because their order sets the order of the page ids.
 */
async function generatePages(generation: Generation): Promise<GeneratedPages> {
  const { asker, files, request } = generation
  const isAnyTarget = (...targets: string[]) => targets.some((target) => request.targetIds.includes(target))
  const group = {
    requestId: request.requestId,
    pageGroupId: request.requestId,
    pageGroupTitle: request.title,
  }
  const pageIds: string[] = []
  const reading = { notes: [] as string[], unreadCount: 0 }
  let hasPractice = false
  if (isAnyTarget('diagnosis', 'mistake_review'))
    pageIds.push(...(await diagnose(asker, files, group)).pageIds)
  // Practice is among these targets because sections bring their own exercises. The fallback below
  // runs only when no section led to a practice page.
  if (isAnyTarget('review_plan', 'section_review', 'practice', 'key_points')) {
    const sections = await generateSections(generation)
    pageIds.push(...sections.pageIds)
    hasPractice = sections.hasPractice
    reading.notes = sections.notes
    reading.unreadCount = sections.unreadCount
  }
  if (isAnyTarget('practice') && !hasPractice) {
    // The record is read after the earlier steps, so nodes that this request has just added can be
    // chosen. Without nodes there is nothing to ask about, and no practice page is made.
    const nodes = findNodesToTrain(asker.job.wiki, request.requestId)
    if (nodes.length > 0) pageIds.push((await generatePractice(asker, nodes, {}, group)).pageId)
  }
  return { ...reading, pageIds }
}

/** Returns the weakest nodes of the diagnosis and of this request. */
const findNodesToTrain = ({ knowledgeNodes }: WikiRecord, requestId: string) =>
  getSortedWeakNodes(knowledgeNodes.filter((node) => !node.requestId || node.requestId === requestId)).slice(
    0,
    MAX_TRAINED_NODES,
  )

async function generateSections(generation: Generation) {
  const { asker, files, workflow, request } = generation
  const { job, options } = asker
  const readsBooks = workflow.sourceStrategy !== 'retrieval'
  job.showStep('检索资料') // Retrieval comes first, since it costs little and may fail.
  const limits = readsBooks ? BOOK_LIMITS : PASSAGE_LIMITS
  const hits = await retrieveHits(asker, files, buildQuery(job.wiki, workflow, request), limits)
  const { briefs, ...reading } = readsBooks
    ? await buildLearningSourceBriefs(asker, files, workflow.id === 'mixed_score_boost' ? 3 : 4)
    : { briefs: [], notes: [], unreadCount: 0 }
  // Either source is enough: a book workflow can go on with briefs and no hits. The check stands
  // before askSections, so no question is sent without material.
  if (hits.length === 0 && briefs.length === 0) throw new Error('没有检索到可用于生成复习内容的资料片段。')

  job.showStep('生成学习页面')
  const { wiki } = job
  const answer = await askSections(asker, { wiki, workflow, need: request.prompt, files, briefs, hits })
  const records = buildSectionRecords(answer, { request, subjectId: wiki.subjectIds[0] ?? 'other', options })
  // The change builds on current, not on the wiki read before the question, so whatever was stored
  // while the model answered is kept. Nodes, items, artifacts and pages go in together, since they
  // refer to each other by id.
  await job.change((current) => ({
    ...current,
    knowledgeNodes: [...current.knowledgeNodes, ...records.knowledgeNodes],
    practiceItems: [...current.practiceItems, ...records.practiceItems],
    artifacts: [...current.artifacts, ...records.artifacts],
    pages: addRequestPages(current.pages, records.pages),
  }))
  return {
    ...reading,
    pageIds: records.pages.map(({ pageId }) => pageId),
    hasPractice: records.pages.some(({ pageKind }) => pageKind === 'practice_pack'),
  }
}

/**
 * Joins the distinct, non-empty parts, with the prompt of the request first. A prompt equal to the
 * default prompt therefore appears once.
 */
function buildQuery(
  { workspaceIntent, learnerProfile }: WikiRecord,
  { defaultPrompt, sourceStrategy }: LearningWorkflowDefinition,
  { prompt }: GenerationRequest,
): string {
  const aim =
    sourceStrategy === 'retrieval'
      ? '请识别高相关片段中的薄弱点、知识点和训练信息'
      : '请识别完整资料中的章节/小节、核心知识点、复习任务和配套练习'
  return compact(uniq([prompt, workspaceIntent?.objective, learnerProfile.goals, defaultPrompt, aim])).join(
    '；',
  )
}
