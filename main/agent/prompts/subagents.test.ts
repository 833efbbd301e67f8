/*
 * Checks which skills reach which subagent for a given prompt. Each row runs through
 * buildSubagentDefinitions, and thus through the keyword routing as well.
 */
import { expect, test } from 'vitest'
import type { AgentSkill, SkillRouting } from '../../../bridge/skills'
import { buildSubagentDefinitions } from './subagents'

const skill = (name: string, routing?: SkillRouting): AgentSkill => ({
  id: name,
  name,
  description: '',
  content: '',
  path: '',
  source: 'user',
  routing,
})

// In the last row c comes first with priority 90, and a and b, equal at 82, follow by name.
// "Mindmaps" isn't recognised as a mind map request and counts as general, so the mind map skill
// is left out.
test.each<[string, AgentSkill[], Record<string, string[]>]>([
  ['Hello', [skill('document-qa')], { 'doc-reader': ['document-qa'] }],
  ['请总结', [skill('document-qa')], { 'doc-reader': ['document-qa'] }],
  ['A video', [skill('document-qa')], {}],
  ['A mind  map', [skill('tree', { intents: ['MAP'] })], { 'mindmap-writer': ['tree'] }],
  ['Mindmaps', [skill('tree', { intents: ['MAP'] })], {}],
  ['A video', [skill('x', { intents: ['media-summary'] })], {}],
  [
    'Cite it',
    [skill('x', { intents: ['verify'], preferredSubagents: ['Doc Reader'] })],
    { 'doc-reader': ['x'] },
  ],
  [
    'Cite it',
    [skill('x', { intents: ['verify'], preferredSubagents: ['planner'] })],
    { 'citation-checker': ['x'] },
  ],
  ['Why?', [skill('x', { intents: ['plan', 'save'], preferredSubagents: ['doc-reader'] })], {}],
  [
    'Summarize',
    Object.entries({ b: 82, a: 82, c: 90 }).map(([name, priority]) =>
      skill(name, { intents: ['summary'], priority }),
    ),
    { 'summary-writer': ['c', 'a', 'b'] },
  ],
])('"%s" hands the skills to the subagents that suit it (%#)', (prompt, skills, expected) => {
  const subagents = Object.entries(buildSubagentDefinitions(prompt, skills))
  expect(subagents).toHaveLength(5)
  // toEqual ignores undefined values, so subagents without skills needn't be listed in the table.
  expect(Object.fromEntries(subagents.map(([name, { skills }]) => [name, skills]))).toEqual(expected)
})
