/*
 * Checks how page Markdown is read back: plain text, sections, lists, tables and usage hints. Most
 * cases go through `parseWikiPageMarkdown` and read the properties of the resulting sections, so
 * they also cover the table and plain text helpers behind them. The expected values include odd
 * input on purpose, such as a heading inside a code block, and so fix the limits of the line-based
 * parsing.
 */
import { expect, test } from 'vitest'
import { stripMarkdown } from './plain-text'
import { parseWikiPageMarkdown, splitLeadingList } from './sections'
import { buildUsageItems } from './usage-items'

// Images must be removed before links, or `![图](b.png)` would become "!图". In the last case the
// formulas are set aside first, so their `*` and `_` survive while the marks around them go.
test.each([
  ['**重点** 与 *次要*、`代码`、[链接](https://a.example) ![图](b.png)', '重点 与 次要、代码、链接'],
  ['__粗体__ 和 _斜体_，但 snake_case_name 不变', '粗体 和 斜体，但 snake_case_name 不变'],
  ['x > -3', 'x > -3'],
  ['2 * 3 * 4 = 24，2024-11-21', '2 * 3 * 4 = 24，2024-11-21'],
  ['**设 $a_1*b_1$ 的 _和_** 为 $$x^*_2$$', '设 $a_1*b_1$ 的 和 为 $$x^*_2$$'],
])('plain text keeps what is no mark: %s', (markdown, text) => {
  expect(stripMarkdown(markdown)).toBe(text)
})

// "##" has no title and "#####" is too deep, so both stay in the content of the section before.
// Code fences are not recognized, so "## 代码" starts a section and leaves one fence on each side.
test('parts a page at its headings of levels 2 to 4, whatever lies between', () => {
  const { intro, sections, usageSection } = parseWikiPageMarkdown(
    [
      '# 标题',
      '引言',
      '## 一',
      '正文',
      '### 这页怎么用',
      '#### 三',
      '##',
      '##### 五',
      '```',
      '## 代码',
      '```',
    ].join('\r\n'),
  )
  expect(intro).toBe('# 标题\n引言')
  expect(sections.map(({ id, title, content }) => [id, title, content])).toEqual([
    ['wiki-section-1', '一', '正文'],
    ['wiki-section-2', '这页怎么用', ''],
    ['wiki-section-3', '三', '##\n##### 五\n```'],
    ['wiki-section-4', '代码', '```'],
  ])
  // `toBe` demands the very same object, not an equal copy.
  expect(usageSection).toBe(sections[1])
  expect(parseWikiPageMarkdown(' \n ')).toEqual({ intro: '', sections: [], usageSection: undefined })
})

// A checklist line also counts as a bullet, with its box kept in the text. Once a table has begun,
// a further separator is an ordinary row, so "| --- |" yields one empty cell.
test('takes lists, tables and a preview out of a section', () => {
  const { sections } = parseWikiPageMarkdown(`## 一
> 引用 x > -3
1. 第一步
* **要点**
- [x] 做完
- [ ] 未做

| 错因 | 次数 |
|:---|---:|
| 审题 | 3 | 多余 |
| - | a \\| b |
|只有表头|
| --- |
末尾`)
  const [section] = sections
  expect(section).toMatchObject({
    bodyContent: '> 引用 x > -3\n1. 第一步\n* **要点**\n- [x] 做完\n- [ ] 未做\n\n末尾',
    preview: '引用 x > -3 末尾',
    numberedItems: ['第一步'],
    bulletItems: ['要点', '[x] 做完', '[ ] 未做'],
    checklistItems: [
      { checked: true, text: '做完' },
      { checked: false, text: '未做' },
    ],
    hasTable: true,
  })
  expect(section?.tables).toEqual([
    {
      headers: ['错因', '次数'],
      rows: [['审题', '3', '多余'], ['', 'a \\', 'b'], ['只有表头'], ['']],
    },
  ])
})

// A head without rows counts as a table and leaves the body, but is not extracted. Rows need outer
// pipes, while a separator needs three hyphens and no pipes.
test.each([
  ['| a |\n| --- |\n文字', true, 0, '文字'],
  ['a | b\n--- | ---\n1 | 2', false, 0, 'a | b\n--- | ---\n1 | 2'],
  ['| a |\n| :-: |\n| 1 |', false, 0, '| a |\n| :-: |\n| 1 |'],
  ['| a |\n---\n| 1 |', true, 1, ''],
])('knows a table by its separator: %j', (text, hasTable, tableCount, bodyContent) => {
  const section = parseWikiPageMarkdown(`## 表\n${text}`).sections[0]
  expect(section).toMatchObject({ hasTable, bodyContent })
  expect(section?.tables).toHaveLength(tableCount)
})

// Only the first run of list lines is split off, so the options 甲 and 乙 stay with their question.
test.each([
  ['- 科目：数学\n- 题型：blank\n求 $k$\n- 甲\n- 乙', '- 科目：数学\n- 题型：blank', '求 $k$\n- 甲\n- 乙'],
  ['- 一\n2. 二', '- 一\n2. 二', ''],
  ['正文\n- 一', '', '正文\n- 一'],
])('parts the list at the start of %j from the rest', (text, list, rest) => {
  expect(splitLeadingList(text)).toEqual({ list, rest })
})

// Three section hints leave room for one summary sentence, as four is the limit. "复盘" and "[ ] 复盘"
// both remain because only identical texts are merged.
test('says how to use a page with its own section first, then with the summary', () => {
  const usage = (content: string) => parseWikiPageMarkdown(`## 这页怎么用\n${content}`).usageSection
  expect(buildUsageItems('先看**错因**。', usage('- 一。\n- 二。\n- 三。'))).toEqual([
    '一。',
    '二。',
    '三。',
    '先看错因',
  ])
  expect(buildUsageItems('一句。两句；三句。')).toEqual(['一句', '两句'])
  expect(buildUsageItems('', usage('- [ ] 复盘'))).toEqual(['复盘', '[ ] 复盘'])
  expect(buildUsageItems()).toEqual([])
})
