// A window names a chat or a job by its `signalId`. A bound session can be continued and cancelled under that name.

const sessionIdBySignal = new Map<string, string>()

/** Jobs whose text and reasoning are not for the user to read. Their task lists are still pushed. */
export const quietSignals = new Set<string>()

export const bindSignalSession = (signalId: string, sessionId: string) =>
  void sessionIdBySignal.set(signalId, sessionId)

/** A newer request may have bound the signal to another session, which then stays bound. */
export function unbindSignalSession(signalId: string, sessionId: string) {
  if (sessionIdBySignal.get(signalId) === sessionId) sessionIdBySignal.delete(signalId)
}

export const boundSessionId = (signalId: string) => sessionIdBySignal.get(signalId)
