// Reads and writes the text of a SKILL.md.
import { compact } from 'es-toolkit'
import { cutText } from '../../../base/cut-text'
import type { SkillRouting } from '../../../bridge/skills'
import { formatFrontmatter, readFrontmatter, splitFrontmatter, stripFrontmatter } from './frontmatter'
import { inferSkillRouting, mergeSkillRouting } from './infer-routing'

export const SKILL_FILE_NAME = 'SKILL.md'
/**
 * The limit is inclusive: a file of exactly 262,144 bytes is accepted and one byte more is
 * refused.
 */
export const MAX_SKILL_FILE_BYTES = 256 * 1024

const MAX_FALLBACK_DESCRIPTION_CHARS = 160

export interface SkillMetadata {
  name: string
  description: string
  routing?: SkillRouting
}

export interface SkillText extends SkillMetadata {
  content: string
}

/**
 * The fallback replaces all metadata at once. A file that declares `name: n` but no description
 * loses that name and its declared routing, and takes the name from its heading or folder.
 */
export const parseSkillFile = (text: string, folderName: string): SkillText => ({
  ...(parseSkillFrontmatter(text) ?? fallbackSkillMetadata(text, folderName)),
  content: stripFrontmatter(text),
})

/** Returns undefined unless the front matter has a name and a description. */
export function parseSkillFrontmatter(text: string): SkillMetadata | undefined {
  const entries = readFrontmatter(text)
  const name = entries.get('name')?.text
  const description = entries.get('description')?.text
  if (!name || !description) return undefined

  // The first key that is present wins, even when its list is empty: with `intents: []` and
  // `intent: qa` the result is an empty list.
  const listOf = (...keys: string[]) => keys.map((key) => entries.get(key)).find(Boolean)?.items ?? []
  const lists = {
    intents: listOf('intents', 'intent'),
    preferredSubagents: listOf(
      'preferred_subagents',
      'preferredSubagents',
      'preferred_subagent',
      'preferredSubagent',
    ),
    fileTypes: listOf('file_types', 'fileTypes'),
  }
  // An empty value must become NaN, because `Number('')` is 0 and would count as declared. A
  // written `0` is a non-empty string and stays valid.
  const priority = Number(entries.get('priority')?.text || Number.NaN)
  if (Number.isFinite(priority)) return { name, description, routing: { ...lists, priority } }
  // Without a priority, at least one list needs an item. Otherwise routing stays undefined, which
  // tells callers that nothing was declared.
  return { name, description, routing: Object.values(lists).flat().length > 0 ? lists : undefined }
}

export function fallbackSkillMetadata(text: string, fallbackName: string): SkillMetadata {
  const body = stripFrontmatter(text)
  // Takes the first heading of level one on any line; `## Usage` doesn't match, since a blank must
  // follow the first `#`.
  const name = /^#[ \t]+(\S.*)$/m.exec(body)?.[1] ?? (fallbackName.trim() || 'skill')
  const firstLine = body
    .split('\n')
    .map((line) => line.trim())
    .find((line) => line && !line.startsWith('#'))
  return {
    name: name.trim().replace(/\s+/g, '-').toLowerCase(),
    description: cutText(firstLine ?? 'Skill without frontmatter metadata.', MAX_FALLBACK_DESCRIPTION_CHARS),
  }
}

/** Returns the declared routing. Missing fields are guessed from the text. */
export const completeRouting = ({ name, description, content, routing }: SkillText) =>
  mergeSkillRouting(routing, inferSkillRouting(name, description, content))

/** Adds the routing lines that skills from elsewhere don't have. */
export function normalizeSkillMarkdown(text: string, folderName: string): string {
  const skill = parseSkillFile(text, folderName)
  const routing = completeRouting(skill)
  // Nothing was declared or inferred, so the caller gets its text back unchanged, without even a
  // line break added.
  if (!routing) return text
  const block = splitFrontmatter(text)
  if (!block) return formatSkillFile({ ...skill, routing })
  const declared = readFrontmatter(text)
  // Keys are compared as they are written out, so a file with only `intent` doesn't count as
  // declaring `intents`.
  const added = routingEntries(routing).filter(([key]) => !declared.has(key))
  // The old lines come first and keep their form. `block.rest` brings its own leading line break,
  // so none is added.
  return formatFrontmatter([...block.lines, ...added.map(formatEntry)]) + block.rest
}

/**
 * Blank fields count as missing, so content made of spaces gets the default body.
 */
export function buildSkillTemplate(skill: Partial<SkillText>): string {
  const name = skill.name?.trim() || 'new-skill'
  return formatSkillFile({
    name,
    description: skill.description?.trim() || 'Describe this skill.',
    content: skill.content?.trim() || defaultBody(name),
    routing: skill.routing,
  })
}

type Entry = [key: string, value: string]

function formatSkillFile({ name, description, content, routing = {} }: SkillText): string {
  const entries: Entry[] = [['name', name], ['description', description], ...routingEntries(routing)]
  return `${formatFrontmatter(entries.map(formatEntry))}\n\n${content}\n`
}

/**
 * Blank items are dropped and an empty list writes no line. A missing priority becomes NaN, which
 * the finite check below skips; 82.5 is written as 83.
 */
function routingEntries({ intents, preferredSubagents, fileTypes, priority = Number.NaN }: SkillRouting) {
  const lists = { intents, preferred_subagents: preferredSubagents, file_types: fileTypes }
  const entries = Object.entries(lists).flatMap(([key, list = []]): Entry[] => {
    const items = compact(list.map((item) => item.trim()))
    return items.length > 0 ? [[key, `[${items.join(', ')}]`]] : []
  })
  if (Number.isFinite(priority)) entries.push(['priority', String(Math.round(priority))])
  return entries
}

/** Line breaks are removed, because the text behind one could be read as another key. */
const formatEntry = ([key, value]: Entry) => `${key}: ${value.replace(/[\r\n\u2028\u2029]\s*/g, ' ')}`

const defaultBody = (name: string) => `# ${name}

## Usage

1. Clarify user goal.
2. Execute the required steps.
3. Return concise result and next action.
`
