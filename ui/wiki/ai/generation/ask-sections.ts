/*
 * Asks the model for study pages: an overview, phases, and sections with knowledge points and
 * exercises. The workflow's source strategy decides whether the prompt asks for chapters in the
 * order of the book or for work on lost marks and errors. Briefs of whole books and retrieved
 * passages travel in the same payload, and the briefs can be reduced when space is short. Sections
 * without content are removed before the answer is returned.
 */
import { z } from 'zod/mini'
import type { ContextPayload, RetrievalHit } from '../../../../bridge/ai'
import { getSortedWeakNodes, type LearningWorkflowDefinition, type WikiRecord } from '../../record'
import type { ReadyFile } from '../../store/sources'
import { type Asker, ask, records, requireValue, text, texts } from '../asking'
import type { SourceBrief } from '../book/source-briefs'
import { describeSubjects, toFileIndex } from '../learner'
import { exerciseFields } from '../practice/exercise-fields'
import { phases } from './phases'

const MAX_WEAK_NODES = 8

const sections = z.object({
  overviewTitle: text,
  overviewSummary: text,
  keyPoints: texts,
  phases,
  sections: records({
    sectionTitle: text,
    summary: text,
    reviewTasks: texts,
    knowledgePoints: records({
      title: text,
      explanation: text,
      reviewTip: text,
      checkQuestion: text,
      prerequisiteTitles: texts,
    }),
    exercises: records({
      knowledgeTitles: texts,
      ...exerciseFields,
    }),
  }),
})

export type SectionsAnswer = z.output<typeof sections>
export type SectionAnswer = SectionsAnswer['sections'][number]

export interface SectionsQuestion {
  wiki: WikiRecord
  workflow: LearningWorkflowDefinition
  /** The learner's request. */
  need: string
  files: ReadyFile[]
  briefs: SourceBrief[]
  hits: RetrievalHit[]
}

export async function askSections(asker: Asker, question: SectionsQuestion): Promise<SectionsAnswer> {
  const { wiki, workflow, need, files, briefs, hits } = question
  const { id, label, description, sourceStrategy, deliverables } = workflow
  // Any strategy other than pure retrieval counts as reading books. It changes the prompt and
  // raises the limit from 36,000 to 48,000 characters, since the briefs need room.
  const readsBooks = sourceStrategy !== 'retrieval'
  const answer = await ask(asker, {
    prompt: [
      `当前工作流：${label}。`,
      description,
      '请根据当前资料生成真正可以使用的学习页面。',
      readsBooks
        ? '如果技能 learning-chapter-deep-review 可用，请严格遵循它对章节顺序和覆盖范围的要求。'
        : '',
      '不要只给抽象计划，要给出可以直接复习的知识点和可以直接练习的题目。',
      readsBooks
        ? '教材和讲义请按章节/小节组织，覆盖 deepReadBriefs 中已经列出的章节，不要只整理零散片段。'
        : '试卷、作业和批改资料请围绕真实失分点和错因来组织内容。',
      '不要编造资料中没有的章节名，保留资料自身的单元和小节说法。',
      `用户需求：${need}`,
    ],
    system: 'You generate grounded learning artifacts for a local study wiki. Output strict JSON only.',
    payload: {
      workspaceIntent: wiki.workspaceIntent,
      learnerProfile: wiki.learnerProfile,
      subjects: describeSubjects(wiki),
      weakNodes: getSortedWeakNodes(wiki.knowledgeNodes)
        .slice(0, MAX_WEAK_NODES)
        .map(({ title, description: text, masteryScore, dominantErrorTypes }) => ({
          title,
          description: text,
          masteryScore,
          errorTypes: dominantErrorTypes,
        })),
      workflow: { id, label, sourceStrategy, deliverables },
      sourceFiles: toFileIndex(files),
      deepReadBriefs: briefs,
      retrievalChunks: hits,
    },
    reductions: BRIEF_REDUCTIONS,
    maxChars: readsBooks ? 48_000 : 36_000,
    schema: sections,
  })
  // One section with content is enough. Otherwise the answer counts as empty, even if it has an
  // overview or phases.
  const value = requireValue(
    answer,
    { failed: '学习页面生成失败', empty: '没有生成可用的小节内容。' },
    (found) => !found.sections.some(hasContent),
  )
  // Uses the same test as the check above, so at least one section is left.
  return { ...value, sections: value.sections.filter(hasContent) }
}

/**
 * A title or review tasks alone don't count as content. A section with an empty summary is still
 * kept if it has a single exercise.
 */
const hasContent = ({ summary, knowledgePoints, exercises }: SectionAnswer): boolean =>
  summary !== '' || knowledgePoints.length > 0 || exercises.length > 0

/** Reduces the briefs step by step, but always keeps the title of every chapter. */
const BRIEF_REDUCTIONS = [
  changeBriefs((brief) => ({ ...brief, excerpt: undefined })),
  changeBriefs((brief) => ({
    ...brief,
    sections: brief.sections.map((section) => ({ ...section, knowledgeClues: undefined })),
  })),
  changeBriefs(({ fileId, fileName, sections: chapters }) => ({
    fileId,
    fileName,
    sections: chapters.map(({ title }) => ({ title })),
  })),
]

/**
 * Must stay a function declaration: BRIEF_REDUCTIONS calls it while the module loads, before a
 * const at this place would be set. The payload is copied, not changed. The cast holds only for
 * full briefs, so a reduction may use just what the earlier ones leave: the file's id and name and
 * the titles of the sections.
 */
function changeBriefs(change: (brief: SourceBrief) => object) {
  return (payload: ContextPayload): ContextPayload => ({
    ...payload,
    deepReadBriefs: (payload.deepReadBriefs as SourceBrief[]).map(change),
  })
}
