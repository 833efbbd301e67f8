// Updates the mastery of nodes from graded answers.
import { clamp, meanBy, uniq } from 'es-toolkit'
import type { KnowledgeNode, PracticeDifficulty, PracticeItem } from '../../record'

/** A correct answer counts as at least this score. */
const MIN_CORRECT_SCORE = 0.72
/**
 * Applies after the difficulty weight, so a wrong answer yields at most 1.15 × 0.72 = 0.828.
 */
const WRONG_FACTOR = 0.72
/** The old mastery has this weight; the new score has the rest. */
const OLD_MASTERY_SHARE = 0.68

export interface Grade {
  item: PracticeItem
  score: number
  isCorrect: boolean
}

export const clamp01 = (value: number): number => clamp(value, 0, 1)

/**
 * A difficulty outside these three gets the neutral weight 1.
 */
export const getDifficultyWeight = (difficulty: PracticeDifficulty): number =>
  ({ foundation: 0.85, standard: 1, challenge: 1.15 })[difficulty] ?? 1

/**
 * The minimum holds for correct answers only: a correct standard answer with 0.3 gives 0.72, a
 * wrong one 0.216. The outer clamp is needed because a full challenge score reaches 1.15.
 */
export function getPracticeMasteryScore(item: PracticeItem, score: number, isCorrect: boolean): number {
  const weighted = clamp01(score) * getDifficultyWeight(item.difficulty)
  return clamp01(isCorrect ? Math.max(weighted, MIN_CORRECT_SCORE) : weighted * WRONG_FACTOR)
}

/** Updates the nodes that the graded questions train. Other nodes are unchanged. */
export function applyGrades(nodes: KnowledgeNode[], grades: Grade[], time: number): KnowledgeNode[] {
  const gradesByNode = new Map<string, Grade[]>()
  for (const grade of grades) {
    // Without uniq, a question that lists a node twice would count twice for it.
    for (const nodeId of uniq(grade.item.knowledgeNodeIds))
      gradesByNode.set(nodeId, [...(gradesByNode.get(nodeId) ?? []), grade])
  }
  return nodes.map((node) => {
    const own = gradesByNode.get(node.nodeId)
    return own ? applyToNode(node, own, time) : node
  })
}

/**
 * Needs at least one grade, since the mean of none is not a number; applyGrades calls it only for
 * nodes that have some.
 */
function applyToNode(node: KnowledgeNode, grades: Grade[], time: number): KnowledgeNode {
  // The grades of one call count as one mean, so the mastery moves once and gets one history
  // entry, however many questions there were.
  const shown = meanBy(grades, ({ item, score, isCorrect }) =>
    getPracticeMasteryScore(item, score, isCorrect),
  )
  const masteryScore = clamp01(node.masteryScore * OLD_MASTERY_SHARE + shown * (1 - OLD_MASTERY_SHARE))
  const newlyCorrect = grades.filter(({ isCorrect }) => isCorrect).length
  const correctCount = node.correctCount + newlyCorrect
  const wrongCount = node.wrongCount + grades.length - newlyCorrect
  return {
    ...node,
    masteryScore,
    correctCount,
    wrongCount,
    masteryHistory: [...node.masteryHistory, { timestamp: time, masteryScore, wrongCount, correctCount }],
    lastObservedAt: time,
    updatedAt: time,
  }
}
