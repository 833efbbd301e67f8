// Finds the paths that the user has typed. Outside the workspace, the agent may use no others.
import { isAbsolute, parse, resolve } from 'node:path'
import { uniq } from 'es-toolkit'
import type { StreamChatRequest } from '../../../bridge/ai'
import { typedTextsOf } from './typed-texts'

const WEB_ADDRESS = /(?<![a-z])[a-z]{2,}:\/\/[!-~]*/gi

/**
 * Matches from a root to the end of the line or a quotation mark. The slashes in "and/or" and "../a" begin no path. What
 * can't begin a path is skipped first, and lengths are limited, because a pasted text can be as long as a book.
 */
const PATH_START =
  /(?=\/|[A-Za-z]:)(?<=^|[\s\p{Ps}\p{Pi}"'`<@:=：，。；、]|(?<![/\\]\S{0,255})[\p{Script=Han}\u3040-\u30ff])(?=((?:\/(?![/\s])|[A-Za-z]:[\\/])[^\n"`“”<>|]{0,1000}))/gu

/**
 * A path may end at any of these places: it can contain blanks and Chinese or Japanese, and such text can follow it
 * without a blank. A bracket can be the end of its name or of the sentence.
 */
const POSSIBLE_END =
  /(?=(?:(?<![./])\.+|[,;:!?')\]])*(?:\s|$))|[，。；：！？、）」』》】»‘’]|(?<=[A-Za-z\d])(?=[\p{Script=Han}\u3040-\u30ff])/gu

const MAX_ENDS_PER_PATH = 30 // Files are named after the long titles of papers.

/** Returns every possible reading of the absolute paths in the chat's questions. */
export function typedPathsOf(request: StreamChatRequest): string[] {
  const starts = typedTextsOf(request).flatMap((text) => [
    ...text.replace(WEB_ADDRESS, '\n').matchAll(PATH_START),
  ])
  return uniq(starts.flatMap(([, rest = '']) => readingsOf(rest))).filter(isBelowRoot)
}

const readingsOf = (text: string): string[] =>
  [...text.matchAll(POSSIBLE_END)].slice(0, MAX_ENDS_PER_PATH).map(({ index }) => text.slice(0, index))

const isBelowRoot = (path: string) => isAbsolute(path) && resolve(path) !== parse(resolve(path)).root
