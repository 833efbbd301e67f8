// Selects the nodes to practise and the answers to grade.
import {
  getSortedWeakNodes,
  type KnowledgeNode,
  type PracticeItem,
  type WikiPageRecord,
  type WikiRecord,
} from '../record'
import type { ReviewOptions } from './types'

const MAX_NODES = 5

export interface AnsweredItem {
  item: PracticeItem
  answer: string
}

/** Returns the weakest of the given nodes or, without ids, of all nodes. */
export const findNodesToTrain = ({ knowledgeNodes }: WikiRecord, nodeIds: string[] = []): KnowledgeNode[] =>
  getSortedWeakNodes(
    knowledgeNodes.filter(({ nodeId }) => nodeIds.length === 0 || nodeIds.includes(nodeId)),
  ).slice(0, MAX_NODES)

/**
 * Returns the answered questions of the page. If several answers to one question are given, the last one counts. While
 * some answers have no grade yet, as after a failure halfway, graded ones are left out, since they would count twice.
 */
export function findAnsweredItems(
  wiki: WikiRecord,
  page: WikiPageRecord,
  answers: ReviewOptions['answers'],
): AnsweredItem[] {
  const byId = new Map(
    answers
      .map(({ practiceId, answer }) => [practiceId.trim(), answer.trim()] as const)
      .filter(([practiceId, answer]) => practiceId && answer),
  )
  const answered = wiki.practiceItems
    .filter(({ practiceId }) => page.practiceItemIds.includes(practiceId))
    .flatMap((item) => {
      const answer = byId.get(item.practiceId)
      return answer ? [{ item, answer }] : []
    })
  const ungraded = answered.filter(({ item, answer }) => item.submittedAnswer?.trim() !== answer)
  return ungraded.length ? ungraded : answered
}
