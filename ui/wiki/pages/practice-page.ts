/*
 * Turns a set of practice questions into one generated wiki page. The page builder passes its
 * input to the Markdown builder for the text, and reads the page's practice and knowledge node ids
 * from the same questions, so text and ids agree. Each question becomes a numbered card, with node
 * titles looked up through a map that is built once for all cards.
 */
import { uniq } from 'es-toolkit'
import type { KnowledgeNode, PracticeItem, WikiRecord } from '../record'
import { BLOCK_BREAK, joinPresent, usageSection } from './markdown'
import { buildGeneratedPageId, buildPage, getNodeMap, joinTitles, subjectLabel } from './page-values'

export interface PracticePageInput {
  wiki: Pick<WikiRecord, 'wikiId'>
  /**
   * Used only to look up titles for the cards. The node ids stored on the page come from the
   * questions instead, without duplicates.
   */
  knowledgeNodes: readonly KnowledgeNode[]
  /** The questions that the page contains. */
  practiceItems: readonly PracticeItem[]
  compiledAt: number
  serviceId?: string
  modelId?: string
}

export function buildLearningDiagnosisPracticePage(input: PracticePageInput) {
  const { wiki, practiceItems, compiledAt, serviceId, modelId } = input
  return buildPage({
    pageId: buildGeneratedPageId(wiki.wikiId, 'practice_pack'),
    title: '针对训练包',
    pageKind: 'practice_pack',
    summary: '围绕当前薄弱点生成的复测训练和变式题。',
    content: buildPracticeMarkdown(input),
    sourceFileIds: [],
    knowledgeNodeIds: uniq(practiceItems.flatMap(({ knowledgeNodeIds }) => knowledgeNodeIds)),
    practiceItemIds: practiceItems.map(({ practiceId }) => practiceId),
    tags: ['针对训练', '复测', '练习题'],
    compileServiceId: serviceId,
    compileModelId: modelId,
    lastCompiledAt: compiledAt,
    createdAt: compiledAt,
    updatedAt: compiledAt,
  })
}

export function buildPracticeMarkdown(input: Pick<PracticePageInput, 'knowledgeNodes' | 'practiceItems'>) {
  const nodes = getNodeMap(input.knowledgeNodes)
  return [
    ...usageSection(
      '先独立作答，再展开答案核对。',
      '做错时不要只看答案，要回到对应知识卡和错题整理页复盘。',
      '连续两轮做对后，再把该知识点移出本周重点。',
    ),
    '',
    ...input.practiceItems.map((item, index) => practiceCard(item, index + 1, nodes)),
  ].join(BLOCK_BREAK)
}

/**
 * The prompt follows the list of subject, difficulty and type directly, so these lines must stay
 * list items for `splitLeadingList` to find where the question begins. Without titles the heading
 * ends after the number: "## 训练 2" instead of "## 训练 2：函数".
 */
function practiceCard(item: PracticeItem, number: number, nodes: ReadonlyMap<string, KnowledgeNode>) {
  const titles = joinTitles(item.knowledgeNodeIds, nodes)
  return joinPresent([
    `## 训练 ${number}${titles ? `：${titles}` : ''}`,
    `- 科目：${subjectLabel(item.subjectId)}`,
    `- 难度：${item.difficulty}`,
    `- 题型：${item.practiceType}`,
    item.prompt,
    '### 答案与解析',
    item.answer,
    item.explanation && `\n${item.explanation}`,
  ])
}
