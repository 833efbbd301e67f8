// What the operations of the store take and return. They don't throw: a failure is a result with a text for the learner.
import type { ErrorReason } from '../../../base/errors/coded-error'
import type { LibraryFileRecord } from '../../common/types'
import type {
  LearnerProfile,
  LearningWorkflowId,
  PracticeDifficulty,
  SubjectId,
  WorkspaceIntent,
} from '../record'

export interface Failed {
  success: false
  message: string
  reason?: ErrorReason
}

export type Result<T extends object = object> = ({ success: true } & T) | Failed

/** Left out or empty: the default. */
export interface WikiDraft {
  name?: string
  description?: string
  workspaceId?: string
  subjectIds?: SubjectId[]
  files?: readonly LibraryFileRecord[]
  workspaceIntent?: WorkspaceIntent
  learnerProfile?: LearnerProfile
}

/** Who answers, and in which library the agent works. */
export interface AskOptions {
  serviceId: string
  modelId: string
  workspacePath?: string
}

export interface ReadOptions extends AskOptions {
  /** All documents of the workspace. */
  workspaceFiles: readonly LibraryFileRecord[]
  /** The sources to use; all that are ready without it. */
  sourceFileIds?: string[]
  /** The setting "qaRetrieval". */
  retrieval?: unknown
}

export interface GenerationOptions extends ReadOptions {
  title?: string
  /** What the learner asks for. */
  prompt: string
  workflowId: LearningWorkflowId
  /** Those that the workflow recommends and the prompt names, without it. */
  targetIds?: string[]
}

export interface PracticeOptions extends AskOptions {
  /** All nodes without it. */
  nodeIds?: string[]
  difficulty?: PracticeDifficulty
  countPerNode?: number
}

export interface ReviewOptions extends AskOptions {
  /** A page with questions. */
  pageId: string
  answers: { practiceId: string; answer: string }[]
}

export interface PagesResult {
  pageIds: string[]
  /** The first of them. */
  pageId?: string
}

export interface IndexResult {
  processedCount: number
  failedCount: number
  errors: { fileId: string; fileName: string; message: string }[]
}

export interface DiagnosisResult extends PagesResult {
  nodeCount: number
  evidenceCount: number
}

export interface GenerationResult extends PagesResult {
  requestId: string
  targetIds: string[]
}

export interface PracticeResult {
  pageId: string
  practiceCount: number
}

export interface ReviewResult {
  reviewedCount: number
  correctCount: number
  /** Answers that the model left out. They stay as they were typed. */
  unreviewedCount: number
}
