// Selects the records of a wiki that belong to a page.
import { sumBy } from 'es-toolkit'
import { getErrorTypeLabel } from '../pages/labels'
import { getErrorCounts } from '../pages/page-values'
import {
  type EvidenceItem,
  getSortedWeakNodes,
  type KnowledgeNode,
  type PracticeItem,
  type WikiPageRecord,
} from '../record'
import type { WikiPageViewProps } from './view-props'

type Page = Pick<WikiPageRecord, 'knowledgeNodeIds' | 'sourceFileIds' | 'practiceItemIds'>

/** Returns the page's nodes in the order of the wiki. */
export const getPageNodes = (page: Page, nodes: readonly KnowledgeNode[]): KnowledgeNode[] =>
  nodes.filter(isListed(page.knowledgeNodeIds, ({ nodeId }) => nodeId))

export const getWeakPageNodes = (page: Page, nodes: readonly KnowledgeNode[]): KnowledgeNode[] =>
  getSortedWeakNodes(getPageNodes(page, nodes))

export const getListedPractice = (page: Page, items: readonly PracticeItem[]): PracticeItem[] =>
  items.filter(isListed(page.practiceItemIds, ({ practiceId }) => practiceId))

/** Returns the questions that the page lists, or else those that train one of its nodes. */
export const getPagePractice = (
  page: Page,
  pageNodes: readonly KnowledgeNode[],
  items: readonly PracticeItem[],
): PracticeItem[] =>
  page.practiceItemIds.length ? getListedPractice(page, items) : items.filter(isLinkedTo(pageNodes))

/** Returns the evidence from the page's sources or about one of its nodes. */
export function getPageEvidence(
  page: Page,
  {
    knowledgeNodes,
    evidenceItems,
    sources,
  }: Pick<WikiPageViewProps, 'knowledgeNodes' | 'evidenceItems' | 'sources'>,
): EvidenceItem[] {
  const pageSources = sources.filter(isListed(page.sourceFileIds, ({ fileId }) => fileId))
  const isFromSource = isListed(
    pageSources.map(({ fileId }) => fileId),
    ({ sourceFileId }: EvidenceItem) => sourceFileId,
  )
  const isAboutNode = isLinkedTo(getPageNodes(page, knowledgeNodes))
  return evidenceItems.filter((item) => isFromSource(item) || isAboutNode(item))
}

export function isLinkedTo(nodes: readonly KnowledgeNode[]) {
  const ids = new Set(nodes.map(({ nodeId }) => nodeId))
  return ({ knowledgeNodeIds }: { knowledgeNodeIds: readonly string[] }) =>
    knowledgeNodeIds.some((id) => ids.has(id))
}

function isListed<Item>(ids: readonly string[], idOf: (item: Item) => string) {
  const listed = new Set(ids)
  return (item: Item) => listed.has(idOf(item))
}

export interface Count {
  label: string
  count: number
}

/** Counts the error types and returns the most frequent first. */
export const countErrors = (items: readonly EvidenceItem[]): Count[] =>
  getErrorCounts(items).map(([type, count]) => ({ label: getErrorTypeLabel(type), count }))

export const countCompleted = (items: readonly PracticeItem[]) =>
  sumBy(items, ({ status }) => Number(status === 'completed'))
