import { appLogger } from '../diagnostics/logger'
import { systemContext } from '../diagnostics/system-context'

/** A long-lived host outlasts the mistake of one request; what went wrong is told in the log. */
export function logUncaughtErrors() {
  // Whoever read our output may have gone, as a closed terminal has. To tell that there would fail again, for ever.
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

/** macOS raises these for programs without a window of their own, and means nothing by them. */
const isSystemServiceError = (error: unknown): error is Error =>
  error instanceof Error && /SetApplicationIsDaemon|paramErr/.test(error.message)
