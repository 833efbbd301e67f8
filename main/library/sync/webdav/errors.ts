import type { SyncFailureReason } from '../../../../bridge/records'

/** A failure that the window can explain in the user's language. */
export class SyncError extends Error {
  constructor(
    readonly reason: SyncFailureReason,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

const reasonsOfStatus: Record<number, SyncFailureReason> = {
  401: 'login',
  403: 'forbidden',
  404: 'address',
  405: 'address',
  413: 'serverFull',
  423: 'otherDevice',
  507: 'serverFull',
}

export class StatusError extends SyncError {
  constructor(
    method: string,
    path: string,
    readonly status: number,
    statusText: string,
  ) {
    const answer = `${status} ${statusText}`.trim()
    super(reasonsOfStatus[status] ?? 'server', `The server answered ${answer} to ${method} "${path}"`)
  }
}

export const hasStatus = (error: unknown, ...statuses: number[]): boolean =>
  error instanceof StatusError && statuses.includes(error.status)

export const changedMeanwhile = (path: string) =>
  new SyncError('otherDevice', `A second device is syncing: "${path}" has changed on the server meanwhile`)
