// What the model may tell the downloader, which reads whatever address it gets and joins names to its folder.
import { isAbsolute } from 'node:path'
import { toSentError } from '../../../../base/errors/coded-error'
import { textOf } from '../../../../base/values'
import { createUuid, isPlainName, notify } from '../../../host'
import { requireText } from '../inputs'
import { PathEscapeError, requirePlainName } from '../paths'
import type { ToolContext } from '../tool'

export function requireWebAddress(value: unknown): string {
  const url = requireText(textOf(value), 'url')
  if (!/^https?:\/\//i.test(url)) throw new PathEscapeError(url)
  return url
}

/** Undefined when none is given. */
export function optionalPlainName(value: unknown): string | undefined {
  const name = textOf(value)
  return name ? requirePlainName(name) : undefined
}

/** Under the chat's own id the window makes no task of the progress. That id may come from a synced chat. */
export const downloadIdOf = (given: unknown, { signalId }: ToolContext): string =>
  optionalPlainName(given) ?? (isPlainName(signalId) ? signalId.trim() : createUuid())

/** The window makes a task of the progress of a download under another id, and can't know by itself when it fails. */
export async function reportingEnd<T>(
  signalId: string,
  { window }: ToolContext,
  download: () => Promise<T>,
): Promise<T> {
  try {
    const result = await download()
    notify(window, 'ytdlp:ended', { signalId })
    return result
  } catch (error) {
    notify(window, 'ytdlp:ended', { signalId, error: toSentError(error) })
    throw error
  }
}

/** The user has named a folder, so the download stays there and doesn't become a document. */
export const isExplicitAbsoluteOutputDir = (value: unknown): boolean => isAbsolute(textOf(value))
