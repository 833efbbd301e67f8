/*
 * Checks the selection of records for a page, the items of insight pages, the trend of mastery,
 * and the names of requests and codes. The first two tests share one small wiki and one page,
 * whose ids partly lead nowhere; the trend test uses a node of that wiki. A change to these
 * records therefore shows up in the expected values of several tests.
 */
import { expect, test } from 'vitest'
import { normalizeWiki } from '../record'
import { buildRequestTitle, getModeLabel, getSourceStatusLabel, getWikiPageKindLabel } from './codes'
import { buildInsightItems } from './insight/insight-items'
import { trendOf } from './knowledge-card-view'
import { getPageEvidence, getPagePractice, getWeakPageNodes } from './page-data'

/**
 * The nodes stand in the order 0.6, 0.2, 0.1, so a result sorted by weakness differs from the
 * input. The node `other` is not on the page and must stay out of its results.
 */
const wiki = normalizeWiki({
  sources: [{ fileId: 'f', fileName: '试卷', status: 'stale' }],
  knowledgeNodes: [
    { nodeId: 'a', title: '甲', masteryScore: 0.6, masteryHistory: history(8) },
    { nodeId: 'b', title: '乙', masteryScore: 0.2, dominantErrorTypes: ['time', 'reading', 'careless'] },
    { nodeId: 'other', title: '丙', masteryScore: 0.1 },
  ],
  evidenceItems: [
    { evidenceId: '1', sourceFileId: 'f' },
    {
      evidenceId: '2',
      sourceFileId: 'g',
      knowledgeNodeIds: ['b'],
      errorTypes: ['reading'],
      isCorrect: false,
    },
    { evidenceId: '3', sourceFileId: 'g', knowledgeNodeIds: ['other'] },
  ],
  practiceItems: [
    {
      practiceId: 'p',
      prompt: '题',
      answer: '答',
      knowledgeNodeIds: ['a'],
      lastScore: 0.85,
      status: 'completed',
    },
    { practiceId: 'q', prompt: '题', answer: '答' },
  ],
})
/**
 * No record has the id `gone`, so the lookups must skip it.
 */
const page = {
  knowledgeNodeIds: ['a', 'b', 'gone'],
  sourceFileIds: ['f', 'gone'],
  practiceItemIds: [] as string[],
}

/**
 * A function declaration is hoisted, so the wiki above can already call it. A count of 8 gives the
 * timestamps 1 to 8 and the scores 0 to 0.7.
 */
function history(count: number) {
  return Array.from({ length: count }, (_, index) => ({ timestamp: index + 1, masteryScore: index / 10 }))
}

test('a page shows what it lists, or what belongs to its nodes', () => {
  const nodes = getWeakPageNodes(page, wiki.knowledgeNodes)
  const ids = (practiceItemIds: string[]) =>
    getPagePractice({ ...page, practiceItemIds }, nodes, wiki.practiceItems).map(
      ({ practiceId }) => practiceId,
    )
  // The weaker node comes first: 0.2 before 0.6.
  expect(nodes.map(({ title }) => title)).toEqual(['乙', '甲'])
  // With no listed ids, practice is found through the nodes, and only p names one of them. With
  // listed ids, the list alone counts, so q appears although it has no node.
  expect(ids([])).toEqual(['p'])
  expect(ids(['q', 'gone'])).toEqual(['q'])
  // Item 1 belongs through its source f, item 2 through its node b. Item 3 matches neither.
  expect(getPageEvidence(page, wiki).map(({ evidenceId }) => evidenceId)).toEqual(['1', '2'])
})

test('an insight page lists its items by mode', () => {
  const { practiceItems: practice, evidenceItems: evidence, sources } = wiki
  const data = { nodes: getWeakPageNodes(page, wiki.knowledgeNodes), practice, evidence, sources }
  // Flattens each item to one row: title, summary, any number of meta texts, then tone.
  const items = (mode: Parameters<typeof buildInsightItems>[0]) =>
    buildInsightItems(mode, data).map(({ title, summary, meta, tone }) => [title, summary, ...meta, tone])
  // Node b has three error types, but only the first two are expected.
  expect(items('knowledge')).toEqual([
    ['乙', '需要继续补强。', '掌握度 20%', '时间管理', '审题不足', 'warning'],
    ['甲', '需要继续补强。', '掌握度 60%', 'default'],
  ])
  // p has a node, so its title counts nodes; q has none and falls back to its number. Without a
  // score, q shows as waiting for review.
  expect(items('practice')).toEqual([
    ['1. 1 个知识点关联训练', '题', '简答题', '已完成', '掌握度 85%', 'success'],
    ['训练 2', '题', '简答题', '已生成', '待评审', 'default'],
  ])
  expect(items('source')).toEqual([['试卷', 'stale', 'other', '未索引', 'warning']])
  // The data holds the evidence of the whole wiki, so the slice leaves out item 3.
  expect(items('evidence').slice(0, 2)).toEqual([
    ['证据 1', '暂无说明。', '未标注错因', 'default'],
    ['证据 2', '暂无说明。', '审题不足', 'warning'],
  ])
})

test('the trend joins the latest points of all nodes', () => {
  const nodes = Array.from(
    { length: 5 },
    () => wiki.knowledgeNodes[0] as (typeof wiki.knowledgeNodes)[number],
  )
  // Of the eight scores, 0 to 0.7, only the last six remain, as percentages.
  expect(trendOf(nodes.slice(0, 1)).map(({ value }) => value)).toEqual([20, 30, 40, 50, 60, 70])
  // Five nodes with six points each would give 30, so the total is capped at 24.
  expect(trendOf(nodes)).toHaveLength(24)
})

// The title is the first line that isn't blank, cut to 24 characters, or a fixed name for an empty
// request.
test.each([
  ['', '学习生成'],
  ['\n  \n第二行\n第三行', '第二行'],
  ['一'.repeat(30), '一'.repeat(24)],
])('a request %j is called %s', (prompt, title) => {
  expect(buildRequestTitle(prompt)).toBe(title)
})

test('codes without a label show as they are, but for page kinds', () => {
  // A page without a kind counts as a manual note, while an unknown kind gets a general name.
  expect([
    getWikiPageKindLabel({}),
    getWikiPageKindLabel('new'),
    getWikiPageKindLabel('review_plan'),
  ]).toEqual([...['手动笔记', '学习页面', '复习路线']])
  expect([getSourceStatusLabel('stale'), getSourceStatusLabel('new')]).toEqual(['过期', 'new'])
  expect([getModeLabel('source'), getModeLabel('new')]).toEqual(['资料', undefined])
})
