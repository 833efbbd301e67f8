// Selects, counts and formats values of the record for the generated pages.
import { orderBy } from 'es-toolkit'
import {
  type ErrorType,
  type EvidenceItem,
  errorLabels,
  type KnowledgeNode,
  type SubjectId,
  subjectLabels,
  type WikiPageRecord,
} from '../record'
import { oneLine } from './markdown'

export const getNodeMap = (nodes: readonly KnowledgeNode[]) =>
  new Map(nodes.map((node) => [node.nodeId, node]))

/** Counts the evidence items of each source file. */
export const getSourceEvidenceCounts = (items: readonly EvidenceItem[]) =>
  countValues(items.map(({ sourceFileId }) => sourceFileId))

/** Counts each error type and returns the most frequent first. */
export function getErrorCounts(items: readonly EvidenceItem[]): [type: ErrorType, count: number][] {
  const counts = countValues(items.flatMap(({ errorTypes }) => errorTypes))
  return orderBy([...counts], [([, count]) => count], ['desc'])
}

/** Counts equal values, in the order in which they first appear. */
export function countValues<Value>(values: readonly Value[]): Map<Value, number> {
  const counts = new Map<Value, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return counts
}

export function formatScore(score?: number, maxScore?: number): string {
  if (typeof score !== 'number') return '未记录'
  return maxScore && maxScore > 0 ? `${score}/${maxScore}` : String(score)
}

/** Formats a share between 0 and 1. */
export const formatPercentage = (share: number) => `${Math.round(share * 100)}%`

export const buildGeneratedPageId = (wikiId: string, pageKind: string) => `${wikiId}-${pageKind}`

type NewPage = Partial<WikiPageRecord> & Pick<WikiPageRecord, 'pageId' | 'title' | 'pageKind' | 'content'>

export const buildPage = (page: NewPage) => ({ ...page, status: page.status ?? 'draft' })

/** Joins the titles of the nodes, leaving out nodes that don't exist. */
export const joinTitles = (nodeIds: readonly string[], nodes: ReadonlyMap<string, KnowledgeNode>) =>
  nodeIds.flatMap((id) => oneLine(nodes.get(id)?.title) || []).join('、')

/** Returns the type itself when it has no label. */
export const errorLabel = (type: ErrorType): string => errorLabels[type] ?? type
export const joinErrorLabels = (types: readonly ErrorType[]) => types.map(errorLabel).join('、')

export const subjectLabel = (subjectId: SubjectId): string => subjectLabels[subjectId] ?? subjectId
