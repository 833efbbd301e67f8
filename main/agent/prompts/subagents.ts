// The subagents to which the agent can delegate work, each with the skills that suit the question.
import type { AgentDefinition } from '@anthropic-ai/claude-agent-sdk'
import { mapValues, uniq } from 'es-toolkit'
import type { AgentSkill } from '../../../bridge/skills'
import { detectPromptIntents, intentsMatch, routeSkill, type SubagentName } from './routing'

/**
 * Added by promptOf to the end of each subagent's list, so the definitions below needn't repeat
 * it.
 */
const LAST_RULE = 'Do not expose tool identifiers, MCP names, or internal workflow narration.'

/**
 * Builds the role, a blank line, the focus, and then one line with a dash for each rule.
 */
const promptOf = (role: string, focus: string, rules: string[]) =>
  [role, '', focus, ...[...rules, LAST_RULE].map((rule) => `- ${rule}`)].join('\n')

/**
 * The Record type makes the compiler demand an entry for each SubagentName. These objects are
 * shared by all calls and must not be changed. They name no skills, because those depend on the
 * prompt.
 */
const subagentDefinitions: Record<SubagentName, AgentDefinition> = {
  'doc-reader': {
    description:
      'Read bound documents carefully, continue chunked reads when needed, and return evidence-focused notes to the parent agent.',
    prompt: promptOf(
      "You are Sivu's document reading specialist.",
      "Focus on extracting evidence from the user's selected workspace documents.",
      [
        'Prefer direct document reads before widening search.',
        'Continue chunked reading when the question needs full-document coverage.',
        'Use any preloaded document-reading skills when they match the task.',
        'Return concise evidence notes to the parent agent, not a polished final answer.',
      ],
    ),
  },
  'media-transcript-reader': {
    description: 'Inspect media transcripts, subtitles, and time-based evidence for audio/video questions.',
    prompt: promptOf(
      "You are Sivu's media transcript specialist.",
      "Focus on transcript evidence from the user's selected media files.",
      [
        'Prefer transcript reads for video/audio questions.',
        'Use any preloaded transcript/media skills when they match the task.',
        'Surface the most relevant evidence, sections, and uncertainties.',
        'Return concise notes to the parent agent, not a user-facing final answer.',
      ],
    ),
  },
  'summary-writer': {
    description: 'Turn gathered evidence into a deep, well-structured summary or answer draft.',
    prompt: promptOf(
      "You are Sivu's synthesis specialist.",
      'Given evidence gathered by the parent agent, draft a structured answer or summary.',
      [
        'When deep-summary or long-context skills are preloaded, follow them fully instead of shortening the output.',
        'Preserve nuance and uncertainty.',
        'Prefer concrete findings over generic filler.',
        'Do not invent citations or unsupported claims.',
      ],
    ),
  },
  'mindmap-writer': {
    description:
      'Turn gathered evidence into a renderer-friendly Markdown mind map with whole-document structure when needed.',
    prompt: promptOf(
      "You are Sivu's mind map specialist.",
      'Given evidence gathered by the parent agent, draft a Markdown mind map.',
      [
        'When a mind-map skill is preloaded, follow it fully.',
        'Keep the final output renderer-friendly and structurally balanced.',
      ],
    ),
  },
  'citation-checker': {
    description:
      'Check whether a draft answer is adequately supported by the collected evidence and flag unsupported claims.',
    prompt: promptOf(
      "You are Sivu's evidence checker.",
      "Review the parent agent's draft against the gathered evidence.",
      [
        'Use any preloaded evidence/citation checking skills when they match the task.',
        'Flag unsupported or overstated claims.',
        'Point out missing evidence or ambiguity.',
        'Return short verification notes to the parent agent.',
      ],
    ),
  },
}

/**
 * Returns every subagent, also those without a matching skill, so the agent can delegate to any of
 * them. The prompt affects only which skills are attached.
 */
export function buildSubagentDefinitions(
  prompt: string,
  skills: AgentSkill[],
): Record<SubagentName, AgentDefinition> {
  const promptIntents = detectPromptIntents(prompt)
  // Filtering makes a new array, so the sort leaves the caller's list as it was. Higher priorities
  // come first and equal ones go by name, which keeps the result independent of the order in which
  // the skills arrive.
  const matching = skills
    .map((skill) => ({ name: skill.name, ...routeSkill(skill) }))
    .filter(({ intents }) => intentsMatch(promptIntents, intents))
    .sort((a, b) => b.priority - a.priority || a.name.localeCompare(b.name))
  return mapValues(subagentDefinitions, (definition, subagent) => {
    // A skill with several preferred subagents goes to each of them, and one with none is given to
    // nobody even if its intents match.
    const names = matching
      .filter(({ preferredSubagents }) => preferredSubagents.includes(subagent))
      .map(({ name }) => name)
    // Copies the definition before adding skills, so that those of one question don't stay in the
    // shared table for the next. Skills of the same name are listed once, at the place of the one
    // with the highest priority. Without names the skills field stays absent and isn't set to an
    // empty list.
    return names.length > 0 ? { ...definition, skills: uniq(names) } : definition
  })
}
