// What there is to practise, and which answers there are to grade.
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

/** The weakest nodes come first. Without ids all nodes count. */
export const findNodesToTrain = ({ knowledgeNodes }: WikiRecord, nodeIds: string[] = []): KnowledgeNode[] =>
  getSortedWeakNodes(
    knowledgeNodes.filter(({ nodeId }) => nodeIds.length === 0 || nodeIds.includes(nodeId)),
  ).slice(0, MAX_NODES)

/**
 * The questions of the page that have an answer; of several answers to one, the last. While some have no grade yet, as
 * after a failure half-way, those with a grade are left out: they would count twice.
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
