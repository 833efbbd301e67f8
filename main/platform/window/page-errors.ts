import type { Protocol } from 'devtools-protocol'
import type { Session } from '../chromium/session'
import type { WindowEvents } from '../types'

/** Reports the errors that a page writes to its console, and its uncaught exceptions. */
export async function watchErrors(page: Session, report: (error: WindowEvents['consoleError']) => void) {
  const reportError = (message: string, stack?: Protocol.Runtime.StackTrace) => {
    const [frame] = stack?.callFrames ?? []
    report({ message, line: (frame?.lineNumber ?? 0) + 1, sourceId: frame?.url ?? '' })
  }
  page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    if (type === 'error') reportError(args.map(textOf).join(' '), stackTrace)
    // Otherwise the browser keeps all logged values in memory.
    page.post('Runtime.releaseObjectGroup', { objectGroup: 'console' })
  })
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, stackTrace } }) =>
    reportError(exception ? `${text} ${textOf(exception)}` : text, stackTrace),
  )
  await page.send('Runtime.enable')
}

const textOf = ({ value, description }: Protocol.Runtime.RemoteObject) => description ?? String(value)
