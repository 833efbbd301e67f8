// Checks what the model passes to the downloader, which opens any address that it gets and joins names to its folder.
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

/** Returns undefined when no name is given. */
export function optionalPlainName(value: unknown): string | undefined {
  const name = textOf(value)
  return name ? requirePlainName(name) : undefined
}

/**
 * By default a download gets the chat's id, for which the window shows no task. A synced chat may have an id that
 * isn't a plain name.
 */
export const downloadIdOf = (given: unknown, { signalId }: ToolContext): string =>
  optionalPlainName(given) ?? (isPlainName(signalId) ? signalId.trim() : createUuid())

/**
 * Notifies the window when a download ends. The window shows a task for its progress, but can't detect a failure by
 * itself.
 */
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

/** An absolute folder was named by the user, so the download stays there and isn't imported into the library. */
export const isExplicitAbsoluteOutputDir = (value: unknown): boolean => isAbsolute(textOf(value))
