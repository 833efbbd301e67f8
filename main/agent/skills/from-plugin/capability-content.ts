// Writes the skill's instructions for a plugin that declares its operations.
import { compact } from 'es-toolkit'
import { firstText, textOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'
import type { CapabilityOperation, PluginCapabilityProfile } from '../../tools'

/**
 * Workflows after the tenth are left out without a note in the text.
 */
const MAX_WORKFLOWS = 10

/** A section is added when its pattern matches one of the operations. */
const OPERATION_SECTIONS: [pattern: RegExp, paragraphs: string[]][] = [
  [
    /video\.download|audio\.download|subtitle\.download|downloadvideo|downloadsubtitle|ytdlp|analyze|getsubtitleslist/i,
    [
      '## Media Download Workflow',
      '- For URL intake, inspect metadata first when the plugin exposes an analyze/info operation.',
      "- For agent-driven download workflows, prefer the plugin's auto-import path so the downloaded media becomes a real workspace file with file metadata.",
      '- If the user also asks for transcript/subtitles, continue from the imported workspace file path and hand that file to a transcript-capable plugin next.',
    ],
  ],
  [
    /transcript|transcribe|asr/i,
    [
      '## Transcript Persistence',
      '- When `inputFile` points to a workspace media file, keep using that exact file path.',
      '- The transcript result should be written back to the same workspace file record so later transcript reading, QA, summary, and subtitle views can reuse it.',
    ],
  ],
]

/**
 * The array is joined with blank lines, so each operation, workflow and rule becomes a paragraph
 * of its own. A section that does not apply has to contribute no element at all, hence the
 * spreads: an empty string would leave a gap.
 */
export function buildCapabilitySkillContent(
  pluginId: string,
  title: string,
  { operations, workflows = [] }: PluginCapabilityProfile,
): string {
  // The patterns run over one text of all operations, so a section appears once however many
  // operations match. With `video.download` and `audio.download` the media section is still added
  // a single time. A word in a description counts as much as one in an id.
  const operationText = operations.map(describeOperation).join('\n')
  return [
    `# ${title} Skill`,
    `Use this skill for plugin \`${pluginId}\` with declared capability operations.`,
    '## Binding',
    `- Primary pluginId: \`${pluginId}\``,
    '- Use MCP server `sivu_plugins`.',
    '- Prefer `plugin.operation_exec`; fallback to `plugin.exec` only when necessary.',
    '## Operations',
    ...operations.map((operation, index) => `${index + 1}. ${formatOperation(pluginId, operation)}`),
    ...formatDeclaredWorkflows(workflows),
    ...OPERATION_SECTIONS.flatMap(([pattern, paragraphs]) => (pattern.test(operationText) ? paragraphs : [])),
    '## Output Rules',
    '- Return actual tool result fields, including paths/ids.',
    '- If operation fails, include operationId, funcName, and retry advice.',
  ].join('\n\n')
}

/**
 * Missing or empty parts leave no stray spaces. The result also feeds the keyword routing of the
 * generated skill.
 */
export const describeOperation = ({ id, funcName, description }: CapabilityOperation) =>
  compact([id, funcName, description]).join(' ')

/**
 * An undefined `needAgent` is omitted, while `false` is written out. The description loses its
 * final full stop because `. Call:` follows: `Cuts clips.` gives ` - Cuts clips. Call: ...`.
 */
function formatOperation(pluginId: string, { id, funcName, needAgent, description }: CapabilityOperation) {
  const flag = needAgent === undefined ? '' : `, needAgent=${needAgent}`
  const purpose = description ? ` - ${description.replace(/\.$/, '')}` : ''
  const call = `plugin.operation_exec { pluginId: "${pluginId}", operationId: "${id}", input: {...} }`
  return `\`${id}\` -> \`${funcName}\`${flag}${purpose}. Call: \`${call}\``
}

function formatDeclaredWorkflows(workflows: OpenRecord[]): string[] {
  if (workflows.length === 0) return []
  const lines = workflows.slice(0, MAX_WORKFLOWS).map(({ intent, name, id, steps }, index) => {
    // The third workflow is called `workflow-3` if none of its own fields yields a text.
    const label = firstText(intent, name, id, `workflow-${index + 1}`)
    // Without usable steps this is an empty string, and the `&&` below then drops the colon as
    // well. The step texts `fetch`, an empty one and `cut` give `fetch -> cut`.
    const sequence = Array.isArray(steps) ? compact(steps.map(textOf)).join(' -> ') : ''
    return `${index + 1}. ${label}${sequence && `: ${sequence}`}`
  })
  return ['## Declared Workflows', ...lines]
}
