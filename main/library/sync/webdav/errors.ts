/*
 * Gives each failure of a sync a code for the user's text, a message for the log and an optional
 * detail. An HTTP status picks the code and stays on the error, so the lock and the uploader can
 * react to single statuses.
 */
import { CodedError } from '../../../../base/errors/coded-error'
import type { PlainErrorCode } from '../../../../base/errors/messages'

/**
 * The message is written to the log. The detail follows the user's text for the code, so it holds no words, only names,
 * addresses and codes.
 */
export class SyncError extends CodedError<PlainErrorCode> {
  constructor(
    code: PlainErrorCode,
    message: string,
    { detail, cause }: ErrorOptions & { detail?: string } = {},
  ) {
    super(code, {}, { message, detail, cause })
  }
}

const codesOfStatus: Record<number, PlainErrorCode> = {
  401: 'serverLoginRefused',
  403: 'serverForbidden',
  404: 'webdavAddressWrong',
  405: 'webdavAddressWrong',
  413: 'serverFull',
  423: 'otherDeviceSyncs',
  507: 'serverFull',
}

export class StatusError extends SyncError {
  constructor(
    method: string,
    path: string,
    readonly status: number,
    statusText: string,
  ) {
    // The status text may be empty; the trim then leaves "404" without a trailing space.
    const answer = `${status} ${statusText}`.trim()
    // So 507 gives 'serverFull', while 500 has no entry and becomes 'serverFailed'.
    super(codesOfStatus[status] ?? 'serverFailed', `The server answered ${answer} to ${method} "${path}"`, {
      detail: `${answer} (${method} ${path})`,
    })
  }
}

/**
 * False for errors without a status, such as a lost connection, so callers can pass whatever they
 * caught.
 */
export const hasStatus = (error: unknown, ...statuses: number[]): boolean =>
  error instanceof StatusError && statuses.includes(error.status)

export const changedMeanwhile = (path: string) =>
  new SyncError(
    'otherDeviceSyncs',
    `A second device is syncing: "${path}" has changed on the server meanwhile`,
    { detail: path },
  )
