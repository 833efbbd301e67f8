// Normalises every record of a wiki when it is loaded and after every change. Nothing fails: fields that are missing or
// of the wrong type get a default, and records without an essential field are left out.
import { orderBy, uniq } from 'es-toolkit'
import { isRecord } from '../../../base/values'
import { generatepid } from '../../common/ids'
import { learningDiagnosisPageBlueprints, type WikiPageKind } from './blueprints'
import {
  toBoolean,
  toCount,
  toNumber,
  toOption,
  toOptionalText,
  toRecords,
  toShare,
  toText,
  uniqueStrings,
} from './fields'
import { defaultSubjectIds, type ErrorType, errorLabels, type SubjectId, subjectLabels } from './labels'
import type {
  EvidenceItem,
  GenerationRequest,
  KnowledgeNode,
  LearnerProfile,
  MasteryEntry,
  PageDraft,
  PracticeItem,
  TemplatePlan,
  TemplatePlanItem,
  WikiArtifact,
  WikiCitation,
  WikiPageRecord,
  WikiRecord,
  WikiRun,
  WikiSource,
  WorkspaceIntent,
} from './types'

/**
 * normalizeWiki writes this id whatever the stored value was, so a wiki saved with another
 * templateId takes this one on loading.
 */
export const LEARNING_DIAGNOSIS_TEMPLATE_ID = 'learning-diagnosis'

/**
 * Stands in only where masteryScore yields no share at all. A score of 0 is kept, because the
 * fallback uses ?? and not ||.
 */
const DEFAULT_MASTERY = 0.35

/** A stored record, or one under construction. */
type Draft<T> = { [Key in keyof T]?: unknown }

/**
 * Normalises each record only once. Records are never changed in place, so a normalised one can be returned as it is.
 * It also keeps its identity, so that views render only what has changed.
 */
function normalizeOnce<T extends object>(normalize: (value: Draft<T>) => T): (value: Draft<T>) => T {
  // Each normalizer gets a set of its own, so having passed one normalizer means nothing to
  // another. The references are weak, so remembered records can still be collected.
  const passed = new WeakSet<object>()
  return (value) => {
    // A changed copy, such as one made by spreading, is a new object that is not in the set and is
    // normalised in full. A record altered in place would be returned here unchecked, so changes
    // must always make a new object.
    if (passed.has(value)) return value as T
    const record = normalize(value)
    // The result is remembered, not the input, which may still hold wrong types. Passing the
    // result in again then returns the same object.
    passed.add(record)
    return record
  }
}

/**
 * Builds a new wiki object on each call, while the lists inside keep their identity if nothing in
 * them changed. The filters run after the records are normalised, so they judge the converted
 * values: a practice item with the answer 7 becomes '7' and stays, while one without a prompt is
 * dropped. Nodes, requests and pages have no such filter, since a missing id or title is filled
 * in.
 */
export function normalizeWiki(value: Draft<WikiRecord>): WikiRecord {
  // An empty result is replaced below by a copy of the default, so that no wiki shares the
  // exported array and could change it for the others.
  const subjectIds = normalizeSubjectIds(value.subjectIds)
  return {
    wikiId: toId(value.wikiId),
    templateId: LEARNING_DIAGNOSIS_TEMPLATE_ID,
    templateVersion: toNumber(value.templateVersion) || 1,
    workspaceId: toOptionalText(value.workspaceId),
    name: toText(value.name) || '学习诊断 Wiki',
    description: toText(value.description) || '基于试卷、作业、笔记和批改反馈，诊断薄弱点并生成针对训练。',
    workspaceIntent: isRecord(value.workspaceIntent)
      ? normalizeWorkspaceIntent(value.workspaceIntent)
      : undefined,
    learnerProfile: normalizeLearnerProfile(value.learnerProfile),
    subjectIds: subjectIds.length > 0 ? subjectIds : [...defaultSubjectIds],
    sourceFileIds: uniqueStrings(value.sourceFileIds),
    sources: normalizeList(value.sources, (sources) =>
      sources.map(normalizeSource).filter(({ fileId }) => fileId),
    ),
    knowledgeNodes: normalizeList(value.knowledgeNodes, (nodes) => nodes.map(normalizeKnowledgeNode)),
    evidenceItems: normalizeList(value.evidenceItems, (items) =>
      items.map(normalizeEvidence).filter(({ sourceFileId }) => sourceFileId),
    ),
    practiceItems: normalizeList(value.practiceItems, (items) =>
      items.map(normalizePractice).filter(({ prompt, answer }) => prompt && answer),
    ),
    artifacts: normalizeList(value.artifacts, (artifacts) =>
      artifacts.map(normalizeArtifact).filter(({ requestId }) => requestId),
    ),
    generationRequests: normalizeList(value.generationRequests, (requests) =>
      requests.map(normalizeGenerationRequest),
    ),
    pages: normalizeList(value.pages, (pages) => sortPages(pages.map(normalizePage))),
    templatePlan: normalizeTemplatePlan(value.templatePlan),
    lastRun: normalizeRun(value.lastRun),
    createdAt: toTime(value.createdAt),
    updatedAt: toTime(value.updatedAt),
  }
}

/** Returns the given list when nothing in it had to change, so that views recognise it as unchanged. */
function normalizeList<T extends object>(value: unknown, normalize: (records: Draft<T>[]) => T[]): T[] {
  // The callback may map, filter and sort, so the result can differ from the input in length and
  // order as well as in its records.
  const list = normalize(toRecords(value) as Draft<T>[])
  // Comparing by identity works because normalizeOnce returns records it has already produced as
  // they are. The length check is needed for dropped records: if [a, b, bad] becomes [a, b], every
  // position of the shorter list matches, yet the given list must not be returned. A changed order
  // fails the comparison by index.
  const isSame =
    Array.isArray(value) && value.length === list.length && list.every((one, index) => one === value[index])
  return isSame ? value : list
}

/** Sorts pages from the newest to the oldest. Pages of one run have the same time and keep their order. */
export const sortPages = (pages: WikiPageRecord[]): WikiPageRecord[] =>
  orderBy(pages, [({ lastCompiledAt, updatedAt }) => lastCompiledAt ?? updatedAt], ['desc'])

/**
 * The domain is the only field with a default. The result is not remembered, so each pass returns
 * a new object even for an unchanged intent.
 */
export const normalizeWorkspaceIntent = (value: Draft<WorkspaceIntent>): WorkspaceIntent => ({
  domain: toText(value.domain) || 'other',
  objective: toOptionalText(value.objective),
  note: toOptionalText(value.note),
})

/**
 * Anything that is not a record gives a profile with three undefined fields, not undefined. Code
 * such as the template plan can therefore read learnerProfile.goals without checking the profile
 * first.
 */
export function normalizeLearnerProfile(value: unknown): LearnerProfile {
  // The annotation turns the fields of an unchecked record into unknown values under their
  // expected names, so that each must pass a converter.
  const profile: Draft<LearnerProfile> = isRecord(value) ? value : {}
  return {
    gradeLevel: toOptionalText(profile.gradeLevel),
    examSystem: toOptionalText(profile.examSystem),
    goals: toOptionalText(profile.goals),
  }
}

/**
 * A missing fileId stays an empty text instead of getting a new id, since a source means nothing
 * without its file; normalizeWiki then drops it. The first option of a list is the default, so the
 * status 'odd' becomes 'pending'. isMissing is set only by a literal true.
 */
export const normalizeSource = normalizeOnce<WikiSource>((value) => ({
  fileId: toText(value.fileId),
  fileName: toOptionalText(value.fileName) ?? toOptionalText(value.fileId),
  workspaceId: toOptionalText(value.workspaceId),
  path: toOptionalText(value.path),
  classify: toOptionalText(value.classify),
  originalFileId: toOptionalText(value.originalFileId),
  originalFileName: toOptionalText(value.originalFileName),
  subjectId: normalizeOptionalSubjectId(value.subjectId),
  status: toOption(value.status, ['pending', 'indexing', 'indexed', 'failed', 'stale']),
  chunkCount: toNumber(value.chunkCount),
  lastIndexedAt: toNumber(value.lastIndexedAt),
  lastModifiedAt: toNumber(value.lastModifiedAt),
  isMissing: value.isMissing === true,
  error: toOptionalText(value.error),
}))

/**
 * Keeps a node even if it is nearly empty. Scores are limited to 0 through 1: 1.7 becomes 1 and
 * -0.2 becomes 0, while a missing score becomes 0.35. History entries without a positive timestamp
 * are dropped and the others sorted from the oldest, so the times 300, 0 and 100 become 100 and
 * 300.
 */
export const normalizeKnowledgeNode = normalizeOnce<KnowledgeNode>((value) => ({
  nodeId: toId(value.nodeId),
  requestId: toOptionalText(value.requestId),
  subjectId: normalizeSubjectId(value.subjectId),
  nodeType: toOption(value.nodeType, ['knowledge', 'skill', 'habit']),
  title: toText(value.title) || '未命名薄弱点',
  parentNodeId: toOptionalText(value.parentNodeId),
  description: toOptionalText(value.description),
  sectionTitle: toOptionalText(value.sectionTitle),
  masteryScore: toShare(value.masteryScore) ?? DEFAULT_MASTERY,
  evidenceCount: toCount(value.evidenceCount),
  wrongCount: toCount(value.wrongCount),
  correctCount: toCount(value.correctCount),
  dominantErrorTypes: normalizeErrorTypes(value.dominantErrorTypes),
  recommendedActions: uniqueStrings(value.recommendedActions),
  prerequisiteNodeIds: uniqueStrings(value.prerequisiteNodeIds),
  relatedNodeIds: uniqueStrings(value.relatedNodeIds),
  masteryHistory: orderBy(
    toRecords(value.masteryHistory)
      .map(normalizeMasteryEntry)
      .filter(({ timestamp }) => timestamp > 0),
    ['timestamp'],
    ['asc'],
  ),
  lastObservedAt: toNumber(value.lastObservedAt),
  createdAt: toTime(value.createdAt),
  updatedAt: toTime(value.updatedAt),
}))

/**
 * A missing timestamp becomes 0, which marks the entry for removal by normalizeKnowledgeNode. A
 * missing score becomes 0 here, not the default mastery of a node.
 */
const normalizeMasteryEntry = (value: Draft<MasteryEntry>): MasteryEntry => ({
  timestamp: toNumber(value.timestamp) ?? 0,
  masteryScore: toShare(value.masteryScore) ?? 0,
  wrongCount: toCount(value.wrongCount),
  correctCount: toCount(value.correctCount),
})

/**
 * sourceFileId has no substitute, so evidence without it comes out with an empty text and is
 * dropped by normalizeWiki. A confidence of 3 is limited to 1, and a missing one gets no default.
 * Text fields that hold an object, such as a prompt of { text: 'x' }, become undefined.
 */
export const normalizeEvidence = normalizeOnce<EvidenceItem>((value) => ({
  evidenceId: toId(value.evidenceId),
  requestId: toOptionalText(value.requestId),
  sourceFileId: toText(value.sourceFileId),
  sourceFileName: toOptionalText(value.sourceFileName) ?? toOptionalText(value.sourceFileId),
  subjectId: normalizeSubjectId(value.subjectId),
  itemLabel: toOptionalText(value.itemLabel),
  prompt: toOptionalText(value.prompt),
  learnerAnswer: toOptionalText(value.learnerAnswer),
  referenceAnswer: toOptionalText(value.referenceAnswer),
  teacherFeedback: toOptionalText(value.teacherFeedback),
  score: toNumber(value.score),
  maxScore: toNumber(value.maxScore),
  isCorrect: toBoolean(value.isCorrect),
  errorTypes: normalizeErrorTypes(value.errorTypes),
  knowledgeNodeIds: uniqueStrings(value.knowledgeNodeIds),
  diagnosis: toOptionalText(value.diagnosis),
  locator: toOptionalText(value.locator),
  confidence: toShare(value.confidence),
  createdAt: toTime(value.createdAt),
}))

/**
 * An item without a prompt or an answer still comes back from a direct call; only normalizeWiki
 * drops it. The first option is the default, which is why 'standard' stands before 'foundation' in
 * the difficulties: sorting these lists by level would change what items without a valid value
 * become. draftAnswer keeps its blanks and may be empty, unlike the other texts.
 */
export const normalizePractice = normalizeOnce<PracticeItem>((value) => ({
  practiceId: toId(value.practiceId),
  requestId: toOptionalText(value.requestId),
  subjectId: normalizeSubjectId(value.subjectId),
  sectionTitle: toOptionalText(value.sectionTitle),
  knowledgeNodeIds: uniqueStrings(value.knowledgeNodeIds),
  practiceType: toOption(value.practiceType, [
    'short_answer',
    'choice',
    'blank',
    'essay',
    'worked_solution',
    'review_card',
  ]),
  difficulty: toOption(value.difficulty, ['standard', 'foundation', 'challenge']),
  prompt: toText(value.prompt),
  answer: toText(value.answer),
  explanation: toOptionalText(value.explanation),
  rubric: toOptionalText(value.rubric),
  status: toOption(value.status, ['generated', 'completed']),
  draftAnswer: toTyped(value.draftAnswer),
  submittedAnswer: toOptionalText(value.submittedAnswer),
  lastScore: toNumber(value.lastScore),
  lastIsCorrect: toBoolean(value.lastIsCorrect),
  lastReviewedAt: toNumber(value.lastReviewedAt),
  reviewNote: toOptionalText(value.reviewNote),
  attemptCount: toCount(value.attemptCount),
  createdAt: toTime(value.createdAt),
  updatedAt: toTime(value.updatedAt),
}))

/**
 * A page is never dropped: it gets an id, a title and a known kind if they are missing. An
 * undefined draft means that there is none, whereas a draft record counts even when all its texts
 * are empty, so the two must not be merged.
 */
export const normalizePage = normalizeOnce<WikiPageRecord>((value) => ({
  pageId: toId(value.pageId),
  requestId: toOptionalText(value.requestId),
  pageGroupId: toOptionalText(value.pageGroupId),
  pageGroupTitle: toOptionalText(value.pageGroupTitle),
  title: toText(value.title) || '未命名页面',
  pageKind: normalizePageKind(value.pageKind),
  subjectId: normalizeOptionalSubjectId(value.subjectId),
  summary: toOptionalText(value.summary),
  content: toText(value.content),
  sourceFileIds: uniqueStrings(value.sourceFileIds),
  knowledgeNodeIds: uniqueStrings(value.knowledgeNodeIds),
  practiceItemIds: uniqueStrings(value.practiceItemIds),
  artifactIds: uniqueStrings(value.artifactIds),
  tags: uniqueStrings(value.tags),
  citations: toRecords(value.citations).map(normalizeCitation),
  query: toOptionalText(value.query),
  compileServiceId: toOptionalText(value.compileServiceId),
  compileModelId: toOptionalText(value.compileModelId),
  lastCompiledAt: toNumber(value.lastCompiledAt),
  status: toOption(value.status, ['draft', 'stale', 'reviewed']),
  editedAt: toNumber(value.editedAt),
  draft: isRecord(value.draft) ? normalizePageDraft(value.draft) : undefined,
  createdAt: toTime(value.createdAt),
  updatedAt: toTime(value.updatedAt),
}))

/**
 * Only missing or non-text fields become empty. Typed text passes through with its blanks, so that
 * normalising after each change does not disturb the cursor or the last space.
 */
const normalizePageDraft = ({ title, summary, content }: Draft<PageDraft>): PageDraft => ({
  title: toTyped(title) ?? '',
  summary: toTyped(summary) ?? '',
  content: toTyped(content) ?? '',
})

/**
 * A citation without a file is kept, with empty texts for fileId and fileName. Undefined excerpts
 * mean that none were stored as a list; a list whose texts are all empty becomes an empty list
 * instead.
 */
export const normalizeCitation = (value: Draft<WikiCitation>): WikiCitation => ({
  fileId: toText(value.fileId),
  fileName: toText(value.fileName) || toText(value.fileId),
  source: toOptionalText(value.source),
  locator: toOptionalText(value.locator),
  note: toOptionalText(value.note),
  similarity: toNumber(value.similarity),
  chunkCount: toNumber(value.chunkCount),
  excerpts: Array.isArray(value.excerpts) ? value.excerpts.map(toText).filter(Boolean) : undefined,
})

/**
 * Here requestId is essential and gets no generated value, so normalizeWiki can drop artifacts
 * that belong to no request. The payload is only checked for being a record and is passed on by
 * reference, so its readers must check what it contains.
 */
export const normalizeArtifact = normalizeOnce<WikiArtifact>((value) => ({
  artifactId: toId(value.artifactId),
  requestId: toText(value.requestId),
  artifactType: toOption(value.artifactType, ['section_review', 'exercise_set']),
  title: toText(value.title) || '未命名产物',
  summary: toOptionalText(value.summary),
  subjectId: normalizeOptionalSubjectId(value.subjectId),
  sourceFileIds: uniqueStrings(value.sourceFileIds),
  knowledgeNodeIds: uniqueStrings(value.knowledgeNodeIds),
  practiceItemIds: uniqueStrings(value.practiceItemIds),
  payload: isRecord(value.payload) ? value.payload : undefined,
  createdAt: toTime(value.createdAt),
  updatedAt: toTime(value.updatedAt),
}))

/**
 * Requests are the owners of the ids that pages and artifacts refer to, so a missing requestId is
 * generated here and no request is dropped.
 */
export const normalizeGenerationRequest = normalizeOnce<GenerationRequest>((value) => ({
  requestId: toId(value.requestId),
  title: toText(value.title) || '未命名请求',
  prompt: toText(value.prompt),
  workflowId: toOptionalText(value.workflowId),
  workflowLabel: toOptionalText(value.workflowLabel),
  sourceStrategy: toOptionalText(value.sourceStrategy),
  targetIds: uniqueStrings(value.targetIds),
  sourceFileIds: uniqueStrings(value.sourceFileIds),
  status: toOption(value.status, ['draft', 'running', 'completed', 'failed']),
  generatedPageIds: uniqueStrings(value.generatedPageIds),
  note: toOptionalText(value.note),
  createdAt: toTime(value.createdAt),
  updatedAt: toTime(value.updatedAt),
}))

/**
 * Undefined stands for no run, so a run must at least be a record. The result is not remembered,
 * and each normalizeWiki call creates a new lastRun object.
 */
export function normalizeRun(value: unknown): WikiRun | undefined {
  if (!isRecord(value)) return undefined
  const run: Draft<WikiRun> = value
  return {
    runId: toId(run.runId),
    runType: toOption(run.runType, ['diagnosis', 'index', 'generation', 'practice']),
    status: toOption(run.status, ['idle', 'running', 'completed', 'failed']),
    startedAt: toNumber(run.startedAt),
    finishedAt: toNumber(run.finishedAt),
    fileIds: uniqueStrings(run.fileIds),
    processedCount: toCount(run.processedCount),
    failedCount: toCount(run.failedCount),
    message: toOptionalText(run.message),
  }
}

/**
 * Undefined means that no plan was stored, which differs from a plan with an empty list of items.
 */
export function normalizeTemplatePlan(value: unknown): TemplatePlan | undefined {
  if (!isRecord(value)) return undefined
  const plan: Draft<TemplatePlan> = value
  return {
    strategy: toOption(plan.strategy, ['rule-only', 'rule+model']),
    generatedAt: toTime(plan.generatedAt),
    serviceId: toOptionalText(plan.serviceId),
    modelId: toOptionalText(plan.modelId),
    items: toRecords(plan.items).map(normalizeTemplatePlanItem),
  }
}

/**
 * Only a literal true enables a page, so values such as 'true' or 1 leave it off. An unknown kind
 * becomes 'manual_note' instead of removing the item.
 */
export const normalizeTemplatePlanItem = (value: Draft<TemplatePlanItem>): TemplatePlanItem => ({
  pageKind: normalizePageKind(value.pageKind),
  enabled: value.enabled === true,
  reasons: uniqueStrings(value.reasons),
  source: toOption(value.source, ['rule', 'merged', 'model']),
  priority: toNumber(value.priority),
})

/**
 * Missing and unknown subjects both end as 'other'. Where a missing subject must stay missing,
 * normalizeOptionalSubjectId is used.
 */
export const normalizeSubjectId = (value: unknown): SubjectId =>
  isKeyOf(subjectLabels, value) ? value : 'other'

/**
 * Duplicates are removed again after the mapping, since different unknown subjects all become
 * 'other': ['physics', 'alchemy', 'magic'] gives ['physics', 'other'].
 */
export const normalizeSubjectIds = (value: unknown): SubjectId[] =>
  uniq(uniqueStrings(value).map(normalizeSubjectId))

export const normalizeErrorType = (value: unknown): ErrorType =>
  isKeyOf(errorLabels, value) ? value : 'unknown'

/**
 * Repeated types are kept, and the template plan counts each of them.
 */
const normalizeErrorTypes = (value: unknown): ErrorType[] =>
  Array.isArray(value) ? value.map(normalizeErrorType) : []

const normalizeOptionalSubjectId = (value: unknown) => (toText(value) ? normalizeSubjectId(value) : undefined)

/**
 * The blueprints are the list of valid kinds, so a kind without a blueprint is stored as
 * 'manual_note'.
 */
const normalizePageKind = (value: unknown): WikiPageKind =>
  learningDiagnosisPageBlueprints.find(({ pageKind }) => pageKind === value)?.pageKind ?? 'manual_note'

/**
 * Looks at own keys only. With the in operator, inherited names such as 'toString' would pass as a
 * subject or an error type.
 */
const isKeyOf = <T extends object>(labels: T, value: unknown): value is keyof T =>
  typeof value === 'string' && Object.hasOwn(labels, value)

/** The text is not trimmed, since the learner may still be typing. An emptied field counts as a draft too. */
const toTyped = (value: unknown) => (typeof value === 'string' ? value : undefined)

const toId = (value: unknown) => toText(value) || generatepid()

/**
 * Uses ||, so a stored 0 is replaced by the current time just like a missing value. The time is
 * fixed once the result is stored.
 */
const toTime = (value: unknown) => toNumber(value) || Date.now()
