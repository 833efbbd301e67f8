import { generatepid } from '../../common/ids'

const MAX_SLUG_CHARS = 48

/**
 * Returns the ids for the pages of one generation request, in the order of their keys. They stay distinct for long
 * titles and for scripts that a slug leaves out.
 */
export function buildRequestPageIds(requestId: string, keys: string[]): string[] {
  const ids = new Set<string>()
  for (const key of keys) {
    const id = buildRequestPageId(requestId, key)
    let unique = id
    for (let count = 2; ids.has(unique); count++) unique = `${id}-${count}`
    ids.add(unique)
  }
  return [...ids]
}

export const buildRequestPageId = (requestId: string, key: string): string => `${requestId}-${slugify(key)}`

/** Keeps only Latin letters, digits and Chinese characters. */
export const slugify = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9\u4e00-\u9fa5]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, MAX_SLUG_CHARS) || generatepid()
