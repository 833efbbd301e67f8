import type { Protocol } from 'devtools-protocol'
import type { Session } from '../chromium/session'
import type { WindowEvents } from '../types'

/** Reports what a page writes to its console as errors, and what it fails to catch. */
export async function watchErrors(page: Session, report: (error: WindowEvents['consoleError']) => void) {
  const tell = (message: string, stack?: Protocol.Runtime.StackTrace) => {
    const [frame] = stack?.callFrames ?? []
    report({ message, line: (frame?.lineNumber ?? 0) + 1, sourceId: frame?.url ?? '' })
  }
  page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    if (type === 'error') tell(args.map(textOf).join(' '), stackTrace)
    // The browser keeps all that was ever logged, in case we would want to look into it.
    page.post('Runtime.releaseObjectGroup', { objectGroup: 'console' })
  })
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, stackTrace } }) =>
    tell(exception ? `${text} ${textOf(exception)}` : text, stackTrace),
  )
  await page.send('Runtime.enable')
}

const textOf = ({ value, description }: Protocol.Runtime.RemoteObject) => description ?? String(value)
