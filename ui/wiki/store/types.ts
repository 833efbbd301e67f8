// The parameters and results of the store's operations. They don't throw: a failure is a result with a message for the
// learner.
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

/** The fields of a new wiki. Missing or empty ones get a default. */
export interface WikiDraft {
  name?: string
  description?: string
  workspaceId?: string
  subjectIds?: SubjectId[]
  files?: readonly LibraryFileRecord[]
  workspaceIntent?: WorkspaceIntent
  learnerProfile?: LearnerProfile
}

/** The model that answers, and the library in which the agent works. */
export interface AskOptions {
  serviceId: string
  modelId: string
  workspacePath?: string
}

export interface ReadOptions extends AskOptions {
  /** All documents of the workspace. */
  workspaceFiles: readonly LibraryFileRecord[]
  /** The sources to use; by default all that are ready. */
  sourceFileIds?: string[]
  /** The setting "qaRetrieval". */
  retrieval?: unknown
}

export interface GenerationOptions extends ReadOptions {
  title?: string
  /** The learner's request. */
  prompt: string
  workflowId: LearningWorkflowId
  /** The outputs to generate; by default those that the workflow recommends and the prompt suggests. */
  targetIds?: string[]
}

export interface PracticeOptions extends AskOptions {
  /** The nodes to train; by default all of them. */
  nodeIds?: string[]
  difficulty?: PracticeDifficulty
  countPerNode?: number
}

export interface ReviewOptions extends AskOptions {
  /** The id of a page with questions. */
  pageId: string
  answers: { practiceId: string; answer: string }[]
}

export interface PagesResult {
  pageIds: string[]
  /** The first of the pages. */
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
  /** The number of answers that the model didn't grade. They stay as they were typed. */
  unreviewedCount: number
}
