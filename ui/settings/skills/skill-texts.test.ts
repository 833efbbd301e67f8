/*
 * Checks which line of a skill's instructions is shown as its use, and what the search finds in
 * which order.
 */
import { expect, test } from 'vitest'
import type { AgentSkill } from '../../../bridge/skills'
import { extractSkillAnswer, filterSkills } from './skill-texts'

// The heading, the code block and the lone dash are passed over in the first case. "Twelve chars"
// has 12 characters, one too few, and 300 characters are cut to 180.
test.each([
  [
    '# A long enough heading\n```\nlong enough code line\n```\n-\n- Use `it` for [notes](x.md).![a](b)',
    'Use it for notes.',
  ],
  ['Twelve chars\nShort', 'Fallback'],
  ['x'.repeat(300), 'x'.repeat(180)],
])('the use scene of %j', (markdown, scene) => {
  expect(extractSkillAnswer(markdown, 'Fallback')).toBe(scene)
})

// A blank search matches everything, "CODEX" matches the label of the source, and "about z" the
// description.
test.each([
  ['  ', ['bread', 'zebra', 'apple']],
  [' CODEX', ['apple']],
  ['about z', ['zebra']],
])('the search "%s" lists own skills first', (search, names) => {
  const skill = (name: string, source: AgentSkill['source']) =>
    ({ id: name, name, description: `About ${name}`, content: '', path: name, source }) satisfies AgentSkill
  const skills = [skill('apple', 'codex'), skill('zebra', 'user'), skill('bread', 'user')]
  expect(filterSkills(skills, search, (_key, text) => text ?? '').map(({ name }) => name)).toEqual(names)
})
