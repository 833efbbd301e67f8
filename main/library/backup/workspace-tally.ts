import { messageOf } from '../../../base/values'
import type { BackupDetails, BackupMessage, BackupResult } from '../../../bridge/records'

/** Counts the workspaces of a backup or restore, and collects the errors. */
export class WorkspaceTally {
  readonly details: BackupDetails

  constructor(totalWorkspaces: number) {
    this.details = { totalWorkspaces, processedWorkspaces: 0, skippedWorkspaces: 0, errors: [] }
  }

  /** Returns whether the work succeeded. A failure becomes a line that begins with `failureText`. */
  async process(failureText: string, work: () => Promise<void>): Promise<boolean> {
    try {
      await work()
      this.details.processedWorkspaces++
      return true
    } catch (error) {
      this.skip(`${failureText} - ${messageOf(error)}`)
      return false
    }
  }

  skip(line: string) {
    this.details.skippedWorkspaces++
    this.details.errors.push(line)
  }

  /** Runs a step that belongs to no workspace. Returns undefined when it fails. */
  async attempt<T>(failureText: string, work: () => Promise<T>): Promise<T | undefined> {
    try {
      return await work()
    } catch (error) {
      this.details.errors.push(`${failureText}: ${messageOf(error)}`)
      return undefined
    }
  }

  toResult(messages: Record<'none' | 'partial' | 'all', BackupMessage>): BackupResult {
    const { details } = this
    const { processedWorkspaces, totalWorkspaces, errors } = details
    if (!processedWorkspaces) return { success: false, message: messages.none, details }
    const message = errors.length ? messages.partial : messages.all
    const summary = errors.length ? { processedWorkspaces, totalWorkspaces } : { processedWorkspaces }
    return { success: true, message, details: { ...details, summary } }
  }
}
