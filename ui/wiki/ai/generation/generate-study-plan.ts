/*
 * Produces two pages from one answer of the model: the review plan and a summary of its key
 * points. Passages are retrieved first, then the model is asked, and both pages are built before a
 * single change stores them with a record of the run. A failure before that change leaves the wiki
 * untouched.
 */
import { uniq } from 'es-toolkit'
import { generatepid } from '../../../common/ids'
import { buildGeneratedPageId, buildStudyKeyPointsMarkdown, buildStudyPlanMarkdown } from '../../pages'
import { normalizePage, type WikiRecord } from '../../record'
import { replaceGeneratedPages } from '../../store/pages'
import type { ReadyFile } from '../../store/sources'
import type { PagesResult } from '../../store/types'
import { retrieveHits, type SourceAsker } from '../asking'
import { askStudyPlan } from './ask-study-plan'

/**
 * Keeps at most 20 passages in the end, from up to 4 chunks per file and 24 in total.
 */
const LIMITS = {
  topKPerFile: 6,
  maxChunksPerFile: 4,
  maxChunksTotal: 24,
  similarityThreshold: 0.16,
  maxHits: 20,
}

/** Writes a review plan and its key points for the whole wiki, from retrieved passages alone. */
export async function generateStudyPlan(asker: SourceAsker, files: ReadyFile[]): Promise<PagesResult> {
  const { job, options } = asker
  job.showStep('检索资料')
  const hits = await retrieveHits(asker, files, buildStudyPlanQuery(job.wiki), LIMITS)
  // Stops before the model is asked, since a plan without passages would not rest on the learner's
  // materials.
  if (hits.length === 0) throw new Error('没有检索到可用于生成复习计划的资料内容。')

  job.showStep('生成复习计划')
  const plan = await askStudyPlan(asker, job.wiki, files, hits)
  const { wikiId, workspaceIntent, learnerProfile } = job.wiki
  const time = Date.now()
  const fileIds = files.map(({ fileId }) => fileId)
  // The aim of the workspace comes before the goals in the profile, which also serve when the aim
  // is empty.
  const objective = workspaceIntent?.objective || learnerProfile.goals
  const compiled = {
    sourceFileIds: fileIds,
    lastCompiledAt: time,
    createdAt: time,
    updatedAt: time,
    compileServiceId: options.serviceId,
    compileModelId: options.modelId,
  }
  // Only the plan takes its title and summary from the model, with a fixed text for an empty
  // summary. The key points page has fixed ones.
  const pages = [
    normalizePage({
      ...compiled,
      pageId: buildGeneratedPageId(wikiId, 'review_plan'),
      title: plan.planTitle,
      pageKind: 'review_plan',
      summary: plan.planSummary || '根据当前资料整理的阶段复习路线。',
      content: buildStudyPlanMarkdown({ ...plan, objective }),
    }),
    normalizePage({
      ...compiled,
      pageId: buildGeneratedPageId(wikiId, 'key_points_summary'),
      title: '核心考点总结',
      pageKind: 'key_points_summary',
      summary: '从当前资料里提炼的复习重点。',
      content: buildStudyKeyPointsMarkdown(plan.keyPoints, objective),
    }),
  ]
  const run = { runId: generatepid(), startedAt: time, finishedAt: Date.now(), fileIds }
  // The pages are finished by now, so the callback only puts them into the wiki it is given. Only
  // these two kinds are named for replacement.
  await job.change((wiki) => ({
    ...wiki,
    pages: replaceGeneratedPages(wiki, pages, ['review_plan', 'key_points_summary']),
    lastRun: {
      ...run,
      runType: 'diagnosis',
      status: 'completed',
      processedCount: fileIds.length,
      failedCount: 0,
      message: 'Study plan generated',
    },
  }))
  const pageIds = pages.map(({ pageId }) => pageId)
  return { pageIds, pageId: pageIds[0] }
}

/**
 * An objective that repeats the goals appears once, and empty parts are dropped. The fixed last
 * part keeps the query from being empty.
 */
export const buildStudyPlanQuery = ({ workspaceIntent, learnerProfile, description }: WikiRecord): string =>
  uniq([workspaceIntent?.objective, learnerProfile.goals, description, '根据当前资料生成结构化复习计划'])
    .filter(Boolean)
    .join('；')
