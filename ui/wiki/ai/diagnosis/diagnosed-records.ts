// Converts the answer to a diagnosis into records of a wiki.
import { countBy, uniq, uniqBy } from 'es-toolkit'
import { generatepid } from '../../../common/ids'
import {
  type EvidenceItem,
  type KnowledgeNode,
  normalizeEvidence,
  normalizeKnowledgeNode,
  toCount,
  toShare,
  type WikiRecord,
} from '../../record'
import { titleKey } from '../learner'
import type { DiagnosisAnswer } from './ask-diagnosis'

/**
 * Used when the model's score can't be read as a share. A score of 0 is kept, since ?? replaces
 * only null and undefined.
 */
const UNKNOWN_MASTERY = 0.4

/**
 * An answer with its time and ids, which are set only once, since it may be applied to several versions of the wiki.
 */
export interface DatedDiagnosis {
  answer: DiagnosisAnswer
  time: number
  nodeIds: string[]
  evidenceIds: string[]
}

export function dateDiagnosis(answer: DiagnosisAnswer): DatedDiagnosis {
  // Other records refer to nodes by title, so only the first of several nodes with the same title is used.
  const knowledgeNodes = uniqBy(answer.knowledgeNodes, ({ title }) => titleKey(title))
  // The ids match the nodes by position, so duplicates must be removed before the ids are made.
  return {
    answer: { ...answer, knowledgeNodes },
    time: Date.now(),
    nodeIds: knowledgeNodes.map(generatepid),
    evidenceIds: answer.evidenceItems.map(generatepid),
  }
}

export function buildDiagnosedRecords(
  wiki: WikiRecord,
  { answer, time, nodeIds, evidenceIds }: DatedDiagnosis,
): { knowledgeNodes: KnowledgeNode[]; evidenceItems: EvidenceItem[] } {
  const known = new Map(wiki.knowledgeNodes.map((node) => [titleKey(node.title), node]))
  // A title that the wiki already has keeps its node id, so practice items that refer to the node
  // stay valid. If the wiki has "Waves" as n1, an answer with "WAVES" also gets n1, and its
  // prepared id goes unused.
  const idByTitle = new Map(
    answer.knowledgeNodes.map(({ title }, index) => {
      const key = titleKey(title)
      return [key, known.get(key)?.nodeId ?? nodeIds[index]]
    }),
  )
  // Finds ids only among the nodes of this answer. Other titles are left out, and repeated ones
  // count once.
  const findIds = (titles: string[]) => uniq(titles.map(titleKey)).flatMap((key) => idByTitle.get(key) ?? [])

  // Ids are given by position before the filter, so dropping an item without a source file doesn't
  // shift the ids of the rest.
  const evidenceItems = answer.evidenceItems
    .map((item, index) =>
      normalizeEvidence({
        ...item,
        evidenceId: evidenceIds[index],
        knowledgeNodeIds: findIds(item.knowledgeTitles),
        createdAt: time,
      }),
    )
    .filter(({ sourceFileId }) => sourceFileId)
  // Counts only the evidence that was kept. An item adds at most one to a node, as its ids are
  // distinct.
  const evidenceCounts = countBy(
    evidenceItems.flatMap(({ knowledgeNodeIds }) => knowledgeNodeIds),
    (nodeId) => nodeId,
  )

  const knowledgeNodes = answer.knowledgeNodes.map((node) => {
    const key = titleKey(node.title)
    const nodeId = idByTitle.get(key) ?? ''
    // A node new to the wiki starts with an empty history and the time of the diagnosis.
    const { masteryHistory = [], createdAt = time } = known.get(key) ?? {}
    const masteryScore = toShare(node.masteryScore) ?? UNKNOWN_MASTERY
    const counts = { wrongCount: toCount(node.wrongCount), correctCount: toCount(node.correctCount) }
    // The fields after the spread replace the raw values of the model. The history grows by one
    // entry and keeps the earlier ones.
    return normalizeKnowledgeNode({
      ...node,
      ...counts,
      nodeId,
      masteryScore,
      createdAt,
      evidenceCount: evidenceCounts[nodeId] ?? 0,
      prerequisiteNodeIds: findIds(node.prerequisiteTitles),
      relatedNodeIds: findIds(node.relatedTitles),
      masteryHistory: [...masteryHistory, { timestamp: time, masteryScore, ...counts }],
      lastObservedAt: time,
      updatedAt: time,
    })
  })
  return { knowledgeNodes, evidenceItems }
}
