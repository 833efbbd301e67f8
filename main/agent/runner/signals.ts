// A window refers to a chat or a job by its `signalId`, which is bound to a session while that can be continued.

const sessionIdBySignal = new Map<string, string>()

/**
 * Signals whose text and reasoning are not pushed to the window, because the user shouldn't read them. Their task
 * lists are pushed.
 */
export const quietSignals = new Set<string>()

export const bindSignalSession = (signalId: string, sessionId: string) =>
  void sessionIdBySignal.set(signalId, sessionId)

/** Leaves the signal alone when a newer request has bound it to another session. */
export function unbindSignalSession(signalId: string, sessionId: string) {
  if (sessionIdBySignal.get(signalId) === sessionId) sessionIdBySignal.delete(signalId)
}

export const boundSessionId = (signalId: string) => sessionIdBySignal.get(signalId)
