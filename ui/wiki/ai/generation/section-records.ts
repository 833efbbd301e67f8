// Converts the sections of an answer into records and pages of one generation request.
import { uniq } from 'es-toolkit'
import { generatepid } from '../../../common/ids'
import {
  buildSectionKnowledgeMarkdown,
  buildSectionPracticeMarkdown,
  buildStudyKeyPointsMarkdown,
  buildStudyPlanMarkdown,
} from '../../pages'
import {
  buildRequestPageIds,
  type GenerationRequest,
  type KnowledgeNode,
  normalizeArtifact,
  normalizeKnowledgeNode,
  normalizePage,
  normalizePractice,
  type PracticeItem,
  type SubjectId,
  type WikiArtifact,
  type WikiPageRecord,
} from '../../record'
import type { AskOptions } from '../../store/types'
import { titleKey } from '../learner'
import type { SectionAnswer, SectionsAnswer } from './ask-sections'

/** The initial score of a new point, which the learner has not practised yet. */
const FIRST_MASTERY = 0.58
const MAX_KEY_POINT_NODES = 12

export interface SectionContext {
  request: GenerationRequest
  subjectId: SubjectId
  options: AskOptions
}

/**
 * Nothing is stored here: the caller adds all four lists in one change, because pages and
 * artifacts name nodes and items by id.
 */
export interface SectionRecords {
  knowledgeNodes: KnowledgeNode[]
  practiceItems: PracticeItem[]
  artifacts: WikiArtifact[]
  /** The page for key points, the review plan, and then the pages of each section. */
  pages: WikiPageRecord[]
}

/**
 * Keeps the model's answer next to the records made from it, since the pages take text from the
 * one and ids from the other.
 */
interface Section {
  answer: SectionAnswer
  title: string
  knowledgeNodes: KnowledgeNode[]
  practiceItems: PracticeItem[]
  review: WikiArtifact
  exercises: WikiArtifact
}

export function buildSectionRecords(answer: SectionsAnswer, context: SectionContext): SectionRecords {
  const time = Date.now()
  const nodeIdByTitle = new Map<string, string>()
  // The sections share one new title map and must be built in order, as each one fills the map for
  // those after it.
  const sections = answer.sections.map((section, index) =>
    buildSection(section, index, { ...context, time, nodeIdByTitle }),
  )
  return {
    knowledgeNodes: sections.flatMap(({ knowledgeNodes }) => knowledgeNodes),
    practiceItems: sections.flatMap(({ practiceItems }) => practiceItems),
    artifacts: sections.flatMap(({ review, exercises }) => [review, exercises]),
    pages: buildPages(answer, sections, context, time),
  }
}

interface BuildContext extends SectionContext {
  time: number
  /** Each section adds its nodes, so titles resolve only to nodes of the same or an earlier section. */
  nodeIdByTitle: Map<string, string>
}

function buildSection(answer: SectionAnswer, index: number, context: BuildContext): Section {
  const { request, subjectId, time, nodeIdByTitle } = context
  const { requestId, sourceFileIds } = request
  // A third section without a title becomes 小节 3.
  const title = answer.sectionTitle || `小节 ${index + 1}`
  const made = { requestId, subjectId, createdAt: time, updatedAt: time }
  // Titles that match no point are dropped. If limits is a known key, the titles Limits, limits
  // and unknown give one id.
  const findIds = (titles: string[]) => uniq(titles.flatMap((one) => nodeIdByTitle.get(titleKey(one)) ?? []))

  // All points of the section enter the map before any node is built, so a prerequisite may name a
  // point that comes later in the same section.
  const points = answer.knowledgePoints.map((point, position) => {
    const named = { ...point, nodeId: generatepid(), title: point.title || `${title} 知识点 ${position + 1}` }
    // When two points share a title key, both become nodes, but from then on the title leads to
    // the later one.
    nodeIdByTitle.set(titleKey(named.title), named.nodeId)
    return named
  })
  const knowledgeNodes = points.map((point) =>
    normalizeKnowledgeNode({
      ...made,
      nodeId: point.nodeId,
      title: point.title,
      sectionTitle: title,
      description: point.explanation,
      masteryScore: FIRST_MASTERY,
      recommendedActions: [point.reviewTip, ...answer.reviewTasks],
      prerequisiteNodeIds: findIds(point.prerequisiteTitles),
      masteryHistory: [{ timestamp: time, masteryScore: FIRST_MASTERY }],
    }),
  )
  // knowledgeTitles is taken out because the record holds node ids instead. A question without a
  // prompt or an answer is dropped here, so the exercise set and the pages don't refer to it.
  const practiceItems = answer.exercises
    .map(({ knowledgeTitles, ...exercise }) =>
      normalizePractice({
        ...made,
        ...exercise,
        sectionTitle: title,
        knowledgeNodeIds: findIds(knowledgeTitles),
      }),
    )
    .filter(({ prompt, answer: solution }) => prompt && solution)

  const linked = { ...made, sourceFileIds, knowledgeNodeIds: knowledgeNodes.map(({ nodeId }) => nodeId) }
  return {
    answer,
    title,
    knowledgeNodes,
    practiceItems,
    review: normalizeArtifact({
      ...linked,
      artifactType: 'section_review',
      title,
      summary: answer.summary,
      payload: answer,
    }),
    exercises: normalizeArtifact({
      ...linked,
      artifactType: 'exercise_set',
      title: `${title} 练习`,
      summary: `围绕 ${title} 生成的配套练习。`,
      practiceItemIds: practiceItems.map(({ practiceId }) => practiceId),
      payload: { sectionTitle: title },
    }),
  }
}

/** A page whose id is not set yet, since it depends on the ids of the other pages. */
type PageDraft = Partial<WikiPageRecord> & { key: string }

/**
 * Drafts only the pages whose targets were requested, then gives them ids. If practice is the only
 * target and no question is left, the list is empty and generatePages turns to the weak nodes in
 * the record.
 */
function buildPages(
  answer: SectionsAnswer,
  sections: Section[],
  { request, subjectId, options }: SectionContext,
  time: number,
): WikiPageRecord[] {
  const { requestId, title, prompt: objective, sourceFileIds } = request
  const isTarget = (target: string) => request.targetIds.includes(target)
  // The review plan links to all of these nodes, the key point page only to the first 12 in
  // section order.
  const nodeIds = sections.flatMap(({ knowledgeNodes }) => knowledgeNodes.map(({ nodeId }) => nodeId))
  const drafts: PageDraft[] = []
  if (isTarget('key_points')) {
    drafts.push({
      key: 'key-points',
      title: '核心要点总结',
      pageKind: 'key_points_summary',
      summary: '把这轮资料里最该记住的内容收束成一页。',
      content: buildStudyKeyPointsMarkdown(answer.keyPoints, objective),
      knowledgeNodeIds: nodeIds.slice(0, MAX_KEY_POINT_NODES),
    })
  }
  if (isTarget('review_plan')) {
    drafts.push({
      key: 'review-plan',
      title: answer.overviewTitle || `${title} · 复习路线`,
      pageKind: 'review_plan',
      summary: answer.overviewSummary || '按资料整理的复习节奏和执行顺序。',
      content: buildStudyPlanMarkdown({ objective, phases: answer.phases, keyPoints: answer.keyPoints }),
      knowledgeNodeIds: nodeIds,
      practiceItemIds: sections.flatMap(({ exercises }) => exercises.practiceItemIds),
    })
  }
  // Keeps the review page and the practice page of a section side by side. A section without
  // questions gets no practice page, although its empty exercise set is still among the artifacts.
  for (const section of sections) {
    if (isTarget('section_review')) drafts.push(reviewPage(section, objective))
    if (isTarget('practice') && section.practiceItems.length > 0) drafts.push(practicePage(section))
  }

  // All keys are passed at once and in draft order, because the ids are assigned back by index
  // below. Filtering or sorting the drafts between the two steps would give pages the wrong ids.
  const pageIds = buildRequestPageIds(
    requestId,
    drafts.map(({ key }) => key),
  )
  return drafts.map(({ key: _, ...page }, index) =>
    normalizePage({
      ...page,
      pageId: pageIds[index],
      requestId,
      pageGroupId: requestId,
      pageGroupTitle: title,
      subjectId,
      sourceFileIds,
      lastCompiledAt: time,
      createdAt: time,
      updatedAt: time,
      compileServiceId: options.serviceId,
      compileModelId: options.modelId,
    }),
  )
}

/**
 * The page summary falls back to a fixed sentence, but the Markdown builder gets the summary of
 * the answer as it is, even when empty.
 */
const reviewPage = ({ answer, title, review }: Section, objective: string): PageDraft => ({
  key: `${title}-review`,
  title: `${title} · 复习页`,
  pageKind: 'knowledge_card',
  summary: answer.summary || `围绕 ${title} 提炼的可复习知识点。`,
  content: buildSectionKnowledgeMarkdown({
    objective,
    sectionTitle: title,
    summary: answer.summary,
    reviewTasks: answer.reviewTasks,
    knowledgePoints: answer.knowledgePoints.filter((point) => point.title),
  }),
  knowledgeNodeIds: review.knowledgeNodeIds,
  artifactIds: [review.artifactId],
})

/**
 * The Markdown builder gets just the title; the page refers to its questions through
 * practiceItemIds.
 */
const practicePage = ({ title, exercises }: Section): PageDraft => ({
  key: `${title}-practice`,
  title: `${title} · 配套练习`,
  pageKind: 'practice_pack',
  summary: `围绕 ${title} 的知识点生成的练习题。`,
  content: buildSectionPracticeMarkdown(title),
  knowledgeNodeIds: exercises.knowledgeNodeIds,
  practiceItemIds: exercises.practiceItemIds,
  artifactIds: [exercises.artifactId],
})
