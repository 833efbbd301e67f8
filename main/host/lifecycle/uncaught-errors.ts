import { appLogger } from '../diagnostics/logger'
import { systemContext } from '../diagnostics/system-context'

/** Logs uncaught errors instead of ending the process, because a mistake in one request must not stop the host. */
export function logUncaughtErrors() {
  // Writing fails when the reader of the output, such as a terminal, has closed. Logging that would fail again,
  // endlessly.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  process.on('uncaughtException', (error) => {
    if (isSystemServiceError(error)) appLogger.warn('Ignoring system service error:', error.message)
    else appLogger.error('Uncaught Exception:', { error, context: systemContext() })
  })
  process.on('unhandledRejection', (reason) => {
    if (isSystemServiceError(reason)) appLogger.warn('Ignoring system service rejection:', reason.message)
    else appLogger.error('Unhandled Rejection at:', { reason, context: systemContext() })
  })
}

/** macOS raises these errors for programs without a window of their own. They are harmless. */
const isSystemServiceError = (error: unknown): error is Error =>
  error instanceof Error && /SetApplicationIsDaemon|paramErr/.test(error.message)
