/*
 * Turns four sorts of records into one shape, so that a single list component can show any of
 * them. buildInsightItems picks the list for a mode, cuts it and hands each record to the matching
 * converter, which supplies fallback texts and derives the tone. The given order is kept, so the
 * caller decides which records survive the cut.
 */
import { getErrorTypeLabel, getPracticeStatusLabel, getPracticeTypeLabel } from '../../pages/labels'
import { formatPercentage } from '../../pages/page-values'
import type { EvidenceItem, KnowledgeNode, PracticeItem, WikiSource } from '../../record'
import type { WikiMetric } from '../blocks/layout'
import type { InsightMode } from '../codes'

export interface InsightItem {
  id: string
  title: string
  summary?: string
  meta: string[]
  /**
   * Selects both the label and the style of the card's note.
   */
  tone: WikiMetric['tone']
}

/** The records of the wiki that a page covers. */
export interface InsightData {
  nodes: KnowledgeNode[]
  practice: PracticeItem[]
  evidence: EvidenceItem[]
  sources: WikiSource[]
}

/**
 * Applies to each list separately.
 */
const MAX_ITEMS = 6
/** A node below this mastery needs attention. */
const WEAK_MASTERY = 0.6

/**
 * A new mode needs its own case here, or the function would return undefined.
 */
export function buildInsightItems(mode: InsightMode, data: InsightData): InsightItem[] {
  switch (mode) {
    case 'knowledge':
      return data.nodes.slice(0, MAX_ITEMS).map(knowledgeItem)
    case 'practice':
      return data.practice.slice(0, MAX_ITEMS).map(practiceItem)
    case 'source':
      return data.sources.slice(0, MAX_ITEMS).map(sourceItem)
    case 'evidence':
      return data.evidence.slice(0, MAX_ITEMS).map(evidenceItem)
  }
}

/**
 * The comparison is strict: a mastery of 0.59 gives a warning, while 0.6 does not.
 */
const knowledgeItem = (node: KnowledgeNode): InsightItem => ({
  id: node.nodeId,
  title: node.title,
  summary: node.description || '需要继续补强。',
  meta: [
    `掌握度 ${formatPercentage(node.masteryScore)}`,
    ...node.dominantErrorTypes.slice(0, 2).map(getErrorTypeLabel),
  ],
  tone: node.masteryScore < WEAK_MASTERY ? 'warning' : 'default',
})

/**
 * The index counts within the cut list, so titles are numbered from 1 to at most 6. An item with
 * three nodes at index 1 starts its title with "2. 3".
 */
function practiceItem(item: PracticeItem, index: number): InsightItem {
  // Only an undefined lastScore means that there is no score yet; a score of 0 is shown as a
  // percentage.
  const { practiceId, knowledgeNodeIds, reviewNote, prompt, practiceType, status, lastScore } = item
  return {
    id: practiceId,
    title: knowledgeNodeIds.length
      ? `${index + 1}. ${knowledgeNodeIds.length} 个知识点关联训练`
      : `训练 ${index + 1}`,
    summary: reviewNote || prompt,
    meta: [
      getPracticeTypeLabel(practiceType),
      getPracticeStatusLabel(status),
      lastScore === undefined ? '待评审' : `掌握度 ${formatPercentage(lastScore)}`,
    ],
    tone: status === 'completed' ? 'success' : 'default',
  }
}

/**
 * A source without a name is titled by its id. The date follows the locale of the reader's
 * browser.
 */
const sourceItem = ({ fileId, fileName, status, subjectId, lastIndexedAt }: WikiSource): InsightItem => ({
  id: fileId,
  title: fileName || fileId,
  summary: status,
  meta: [
    subjectId ?? 'other',
    lastIndexedAt ? `索引 ${new Date(lastIndexedAt).toLocaleDateString()}` : '未索引',
  ],
  tone: status === 'failed' || status === 'stale' ? 'warning' : 'default',
})

/**
 * An undefined isCorrect stays neutral, since an item that was not judged is neither right nor
 * wrong.
 */
const evidenceItem = (item: EvidenceItem, index: number): InsightItem => ({
  id: item.evidenceId,
  title: item.itemLabel || `证据 ${index + 1}`,
  summary: item.diagnosis || item.prompt || '暂无说明。',
  meta: item.errorTypes.length ? item.errorTypes.slice(0, 3).map(getErrorTypeLabel) : ['未标注错因'],
  tone: item.isCorrect === undefined ? 'default' : item.isCorrect ? 'success' : 'warning',
})
