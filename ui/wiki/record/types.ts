// A learning wiki as it is stored, in a file of its own. Records are replaced, never changed in place. Times are
// milliseconds since 1970.
import type { WikiPageKind } from './blueprints'
import type { ErrorType, SubjectId } from './labels'

export interface WikiRecord {
  wikiId: string
  templateId: string
  templateVersion: number
  /** The workspace in which the wiki was created. */
  workspaceId?: string
  name: string
  description: string
  workspaceIntent?: WorkspaceIntent
  learnerProfile: LearnerProfile
  subjectIds: SubjectId[]
  /** The ids of `sources`, in the same order. */
  sourceFileIds: string[]
  sources: WikiSource[]
  knowledgeNodes: KnowledgeNode[]
  evidenceItems: EvidenceItem[]
  practiceItems: PracticeItem[]
  artifacts: WikiArtifact[]
  /** Newest first. */
  generationRequests: GenerationRequest[]
  /** Newest first; pages of one run keep their order. */
  pages: WikiPageRecord[]
  templatePlan?: TemplatePlan
  lastRun?: WikiRun
  createdAt: number
  updatedAt: number
}

export interface WorkspaceIntent {
  domain: string
  /** The learner's aim for this wiki. */
  objective?: string
  note?: string
}

export interface LearnerProfile {
  gradeLevel?: string
  examSystem?: string
  goals?: string
}

/** A document that the wiki learns from. */
export interface WikiSource {
  fileId: string
  fileName?: string
  workspaceId?: string
  path?: string
  classify?: string
  originalFileId?: string
  originalFileName?: string
  subjectId?: SubjectId
  status: WikiSourceStatus
  chunkCount?: number
  lastIndexedAt?: number
  lastModifiedAt?: number
  isMissing: boolean
  error?: string
}

/** "stale" means that the file has changed since it was indexed. */
export type WikiSourceStatus = 'pending' | 'indexing' | 'indexed' | 'failed' | 'stale'

/** A weak point from a diagnosis, or a point of knowledge from a section of a generation request. */
export interface KnowledgeNode {
  nodeId: string
  /** Absent for nodes from a diagnosis. */
  requestId?: string
  subjectId: SubjectId
  nodeType: 'knowledge' | 'skill' | 'habit'
  title: string
  parentNodeId?: string
  description?: string
  sectionTitle?: string
  /** From 0 to 1. */
  masteryScore: number
  evidenceCount: number
  wrongCount: number
  correctCount: number
  dominantErrorTypes: ErrorType[]
  recommendedActions: string[]
  prerequisiteNodeIds: string[]
  relatedNodeIds: string[]
  /** Oldest first. */
  masteryHistory: MasteryEntry[]
  lastObservedAt?: number
  createdAt: number
  updatedAt: number
}

export interface MasteryEntry {
  timestamp: number
  masteryScore: number
  wrongCount: number
  correctCount: number
}

/** An answer of the learner that a diagnosis found in a source. */
export interface EvidenceItem {
  evidenceId: string
  requestId?: string
  sourceFileId: string
  sourceFileName?: string
  subjectId: SubjectId
  itemLabel?: string
  prompt?: string
  learnerAnswer?: string
  referenceAnswer?: string
  teacherFeedback?: string
  score?: number
  maxScore?: number
  isCorrect?: boolean
  errorTypes: ErrorType[]
  knowledgeNodeIds: string[]
  diagnosis?: string
  locator?: string
  /** From 0 to 1. */
  confidence?: number
  createdAt: number
}

export interface PracticeItem {
  practiceId: string
  requestId?: string
  subjectId: SubjectId
  sectionTitle?: string
  knowledgeNodeIds: string[]
  practiceType: PracticeType
  difficulty: PracticeDifficulty
  prompt: string
  answer: string
  explanation?: string
  /** The criteria for grading the answer. */
  rubric?: string
  status: 'generated' | 'completed'
  /** The answer that the learner has typed but not submitted for grading, untrimmed. */
  draftAnswer?: string
  /** The answer that was graded last. */
  submittedAnswer?: string
  /** From 0 to 1. */
  lastScore?: number
  lastIsCorrect?: boolean
  lastReviewedAt?: number
  reviewNote?: string
  attemptCount: number
  createdAt: number
  updatedAt: number
}

export const PRACTICE_TYPES = [
  'choice',
  'blank',
  'short_answer',
  'essay',
  'worked_solution',
  'review_card',
] as const
type PracticeType = (typeof PRACTICE_TYPES)[number]

export const PRACTICE_DIFFICULTIES = ['foundation', 'standard', 'challenge'] as const
export type PracticeDifficulty = (typeof PRACTICE_DIFFICULTIES)[number]

/** The fields of a page's form, untrimmed. */
export interface PageDraft {
  title: string
  summary: string
  content: string
}

export interface WikiPageRecord {
  pageId: string
  requestId?: string
  /** Pages of one generation request form a group. */
  pageGroupId?: string
  pageGroupTitle?: string
  title: string
  pageKind: WikiPageKind
  subjectId?: SubjectId
  summary?: string
  /** Markdown. */
  content: string
  sourceFileIds: string[]
  knowledgeNodeIds: string[]
  practiceItemIds: string[]
  artifactIds: string[]
  tags: string[]
  citations: WikiCitation[]
  /** The retrieval query with which the page was written. */
  query?: string
  compileServiceId?: string
  compileModelId?: string
  lastCompiledAt?: number
  /** "stale" means that one of the page's sources was removed, "reviewed" that its answers were graded. */
  status: 'draft' | 'stale' | 'reviewed'
  /** The time when the learner last saved an edited text. Such a page is kept when a new one replaces it. */
  editedAt?: number
  /** Input in the page's form that is not saved yet. */
  draft?: PageDraft
  createdAt: number
  updatedAt: number
}

export interface WikiCitation {
  fileId: string
  fileName: string
  source?: string
  locator?: string
  /** The citation mark in the text, such as "[1]". */
  note?: string
  similarity?: number
  chunkCount?: number
  excerpts?: string[]
}

/** The model's answer for a section, kept beside the pages that were made from it. */
export interface WikiArtifact {
  artifactId: string
  requestId: string
  artifactType: 'section_review' | 'exercise_set'
  title: string
  summary?: string
  subjectId?: SubjectId
  sourceFileIds: string[]
  knowledgeNodeIds: string[]
  practiceItemIds: string[]
  payload?: Record<string, unknown>
  createdAt: number
  updatedAt: number
}

export interface GenerationRequest {
  requestId: string
  title: string
  prompt: string
  workflowId?: string
  workflowLabel?: string
  sourceStrategy?: string
  targetIds: string[]
  sourceFileIds: string[]
  status: 'draft' | 'running' | 'completed' | 'failed'
  generatedPageIds: string[]
  /** The reason for a failure, or a list of sources that were left out. */
  note?: string
  createdAt: number
  updatedAt: number
}

/** The last long-running operation on the wiki. */
export interface WikiRun {
  runId: string
  runType: 'index' | 'diagnosis' | 'generation' | 'practice'
  status: 'idle' | 'running' | 'completed' | 'failed'
  startedAt?: number
  finishedAt?: number
  fileIds: string[]
  processedCount: number
  failedCount: number
  message?: string
}

/** The kinds of pages that the wiki gets, with the reasons. */
export interface TemplatePlan {
  strategy: 'rule-only' | 'rule+model'
  generatedAt: number
  serviceId?: string
  modelId?: string
  items: TemplatePlanItem[]
}

export interface TemplatePlanItem {
  pageKind: WikiPageKind
  enabled: boolean
  reasons: string[]
  source: 'rule' | 'merged' | 'model'
  priority?: number
}
