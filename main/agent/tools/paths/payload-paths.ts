// Applies the path rule to free-form input, in which only the keys show which values are paths.
import { isRecord } from '../../../../base/values'
import { PathEscapeError, type PathScope, readablePath, writablePath } from './path-rule'

export type PathAccess = 'read' | 'write'

/** The keys are in lower case and without separators, so that `file_path` and `filePath` are the same. */
const PATH_KEYS = new Set([
  ...['path', 'file', 'filepath', 'target', 'destination', 'cwd', 'dir', 'directory', 'output'],
  ...['sourcepath', 'targetdir', 'inputfile', 'inputfiles', 'outputpath', 'outputdir', 'thumbnail'],
  ...['notebookpath', 'refaudio'],
])
/** Plugins name their own options, such as `modelPath` or `cache_dir`. */
const PATH_KEY_ENDING = /([a-z](Path|Dir|File|Folder)|[_-](path|dir|file|folder))s?$/
const WRITTEN_KEY = /^(out|target|dest|save|export)|(dir|directory|folder)s?$|^cwd$/
/** These keys may also hold a language or a format, as in `target: "en"` or `output: "json"`. */
const AMBIGUOUS_KEYS = new Set(['target', 'output'])
const BARE_WORD = /^[\w-]+$/
const WEB_ADDRESS = /^https?:\/\//i
const PARENT_STEP = /[/\\]\.\.([/\\]|$)/

/** Returns the path that replaces the given one. */
export type PathResolver = (value: string, access: PathAccess) => Promise<string>

export const ruleOf =
  (scope: PathScope): PathResolver =>
  (value, access) =>
    access === 'read' ? readablePath(value, scope) : writablePath(value, scope)

/**
 * Returns a copy in which the resolver has replaced every path, at any depth. With `ruleOf` all become absolute, which
 * matters: a plugin would take a relative one against the host's working folder.
 */
export async function resolvePayloadPaths(
  payload: Record<string, unknown>,
  resolver: PathResolver,
): Promise<Record<string, unknown>> {
  const entries: [string, unknown][] = []
  for (const [key, value] of Object.entries(payload))
    entries.push([key, await resolveValue(key, value, resolver)])
  return Object.fromEntries(entries)
}

/**
 * Checks the input of the SDK's own tools without changing it. Returns the message for the first path that the rule
 * forbids.
 */
export async function findPathEscape(
  input: unknown,
  access: PathAccess,
  scope: PathScope,
): Promise<string | undefined> {
  try {
    await resolveValue('', input, (value) => ruleOf(scope)(value, access))
  } catch (error) {
    if (error instanceof PathEscapeError) return error.message
    throw error
  }
}

async function resolveValue(key: string, value: unknown, resolver: PathResolver): Promise<unknown> {
  if (isRecord(value)) return resolvePayloadPaths(value, resolver)
  if (Array.isArray(value)) {
    const items: unknown[] = []
    for (const item of value) items.push(await resolveValue(key, item, resolver))
    return items
  }
  const plainKey = key.toLowerCase().replace(/[_-]/g, '')
  if (typeof value !== 'string' || !(PATH_KEYS.has(plainKey) || PATH_KEY_ENDING.test(key))) return value
  const text = value.trim()
  if (!text || (AMBIGUOUS_KEYS.has(plainKey) && BARE_WORD.test(text))) return text
  const access = WRITTEN_KEY.test(plainKey) ? 'write' : 'read'
  if (!WEB_ADDRESS.test(text)) return resolver(value, access)
  // A plugin that expects a file would treat a web address as a relative path.
  if (access === 'write' || PARENT_STEP.test(text)) throw new PathEscapeError(value)
  return text
}
