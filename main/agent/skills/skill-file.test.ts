/*
 * Checks how the text of a SKILL.md is read, how missing routing is inferred and how the text is
 * written back. The cases are plain strings, so no folder or setting is needed.
 */
import { expect, test } from 'vitest'
import { inferSkillRouting } from './infer-routing'
import { buildSkillTemplate, normalizeSkillMarkdown, parseSkillFile } from './skill-file'

/**
 * The body holds a heading and one line of text, so the fallback gives `my-notes` and `First
 * line.`, which no declared value in these cases resembles.
 */
const withHead = (...lines: string[]) => ['---', ...lines, '---', '# My Notes', '', 'First line.'].join('\n')
/**
 * Name and description must be there, because without both the parser drops the declared routing
 * too.
 */
const withRouting = (...lines: string[]) => withHead('name: n', 'description: d', ...lines)

test.each([
  ['quotes and colons', withHead('name: "a b"', "description: 'Use: always'"), 'a b', 'Use: always'],
  ['a folded text', withHead('description: >-', '  One', '  name: two', 'name: n'), 'n', 'One name: two'],
  ['a literal text', withHead('name: n', 'description: |', '  One', '', '  two'), 'n', 'One\ntwo'],
  ['a nested name', withRouting('author:', '  name: Ada'), 'n', 'd'],
  ['a byte order mark and CRLF', `\uFEFF${withRouting().replaceAll('\n', '\r\n')}`, 'n', 'd'],
  ['no description', withHead('name: n'), 'my-notes', 'First line.'],
  ['an empty block', withHead(), 'my-notes', 'First line.'],
  ['no text', '', 'the-folder', 'Skill without frontmatter metadata.'],
])('the name and description of a file with %s', (_, text, name, description) => {
  const skill = parseSkillFile(text, 'The Folder')
  expect(skill).toMatchObject({ name, description })
  expect(skill.content).not.toContain('---')
})

test.each([
  [["intents: [qa, 'search', ]"], { intents: ['qa', 'search'] }],
  [
    ['intent:', '  - qa', '  - search', 'fileTypes: pdf, md'],
    { intents: ['qa', 'search'], fileTypes: ['pdf', 'md'] },
  ],
  [['priority: 90'], { priority: 90 }],
])('the routing %j is read', (lines, routing) => {
  expect(parseSkillFile(withRouting(...lines), '').routing).toMatchObject(routing)
})

// The empty value is the delicate case: `Number('')` is 0, which would pass as a declared
// priority.
test.each(['priority: high', 'priority:', 'intents: []'])('"%s" is no routing', (line) => {
  expect(parseSkillFile(withRouting(line), '').routing).toBeUndefined()
})

// The description is empty here, so the result rests on the name and the content alone. The last
// case expects no routing at all.
test.each([
  ['plugin-ytdlp', '', ['media'], 84],
  ['Plugin Whisper', '', ['media'], 88],
  ['plugin-pdf2zh', '', ['qa', 'search'], 74],
  ['plugin-ollama', '', ['qa', 'search'], 60],
  ['n', 'Verify a Mind Map', ['mindmap', 'citation'], 86],
  ['n', 'Bake bread', undefined, undefined],
])('the routing of "%s" with "%s" is inferred', (name, content, intents, priority) => {
  const routing = inferSkillRouting(name, '', content)
  expect([routing?.intents, routing?.priority]).toEqual([intents, priority])
})

// The cases are: nothing to infer, so the text stays as it is; front matter whose own `intents`
// line is kept; and no front matter, so a whole block is written.
test.each([
  ['Bake bread', 'Bake bread'],
  [
    '---\nname: n\ndescription: A digest\nintents: qa\n---\n\nText\n',
    '---\nname: n\ndescription: A digest\nintents: qa\npreferred_subagents: [summary-writer]\npriority: 82\n---\n\nText\n',
  ],
  [
    '# A B\nA digest',
    '---\nname: a-b\ndescription: A digest\nintents: [summary]\npreferred_subagents: [summary-writer]\npriority: 82\n---\n\n# A B\nA digest\n',
  ],
])('an imported %j gets the routing lines that it lacks', (text, normalized) => {
  expect(normalizeSkillMarkdown(text, 'folder')).toBe(normalized)
})

test('a line break in a description begins no new key', () => {
  expect(buildSkillTemplate({ name: 'n', description: 'One\npriority: 99', content: 'Text' })).toBe(
    '---\nname: n\ndescription: One priority: 99\n---\n\nText\n',
  )
})
