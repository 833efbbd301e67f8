/*
 * Turns weak nodes into stored practice questions and a practice page. The model's questions are
 * tied back to nodes, normalized, filtered and capped, and then one change adds them to the record
 * together with the page and the run. If no usable question is left, it throws before storing
 * anything.
 */
import { generatepid } from '../../../common/ids'
import { buildLearningDiagnosisPracticePage } from '../../pages'
import { type KnowledgeNode, normalizePage, normalizePractice, type WikiRecord } from '../../record'
import { type PageGroup, replaceGeneratedPages } from '../../store/pages'
import type { PracticeOptions, PracticeResult } from '../../store/types'
import type { Asker } from '../asking'
import { titleKey } from '../learner'
import { askPractice } from './ask-practice'

/** Writes questions about the nodes and adds them to the practice pack. */
export async function generatePractice(
  asker: Asker,
  nodes: KnowledgeNode[],
  { difficulty = 'standard', countPerNode = 2 }: Pick<PracticeOptions, 'difficulty' | 'countPerNode'>,
  group: PageGroup = {},
): Promise<PracticeResult> {
  const { job, options } = asker
  job.showStep('生成训练题')
  const practices = await askPractice(asker, job.wiki, nodes, { difficulty, countPerNode })
  const time = Date.now()
  // With three nodes and two questions each, at most six are kept. The cap comes after the filter,
  // so unusable questions don't take up places.
  const practiceItems = practices
    .map((practice) => {
      // A title that matches no node falls back to the first one, so the question still counts
      // towards a node when it is graded.
      const node = nodes.find(({ title }) => titleKey(title) === titleKey(practice.nodeTitle)) ?? nodes[0]
      return normalizePractice({
        ...practice,
        subjectId: practice.subjectId || node?.subjectId,
        knowledgeNodeIds: node && [node.nodeId],
        difficulty: practice.difficulty ?? difficulty,
        createdAt: time,
        updatedAt: time,
      })
    })
    .filter(({ prompt, answer }) => prompt && answer)
    .slice(0, Math.max(1, nodes.length * countPerNode))
  if (practiceItems.length === 0) throw new Error('没有生成可用训练题。')

  // The items are passed in separately because the wiki doesn't hold them yet in either call.
  const buildPage = (wiki: WikiRecord) =>
    normalizePage({
      ...buildLearningDiagnosisPracticePage({
        wiki,
        practiceItems,
        knowledgeNodes: wiki.knowledgeNodes,
        compiledAt: time,
        serviceId: options.serviceId,
        modelId: options.modelId,
      }),
      ...group,
    })
  const run = { runId: generatepid(), startedAt: time, finishedAt: Date.now() }
  // This build only supplies the page id. The change builds the page again from the wiki it
  // receives, so that the stored page fits the record at that moment.
  const { pageId } = buildPage(job.wiki)
  await job.change((wiki) => ({
    ...wiki,
    practiceItems: [...practiceItems, ...wiki.practiceItems],
    pages: replaceGeneratedPages(wiki, [buildPage(wiki)], ['practice_pack']),
    lastRun: {
      ...run,
      runType: 'practice',
      status: 'completed',
      fileIds: [],
      processedCount: practiceItems.length,
      failedCount: 0,
    },
  }))
  return { pageId, practiceCount: practiceItems.length }
}
