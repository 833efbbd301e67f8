/*
 * Checks how a graded answer becomes a score and how such scores move the mastery of nodes. The
 * expected numbers follow from the constants in mastery.ts and change with them.
 */
import { expect, test } from 'vitest'
import { normalizeKnowledgeNode, normalizePractice } from '../../record'
import { applyGrades, getPracticeMasteryScore } from './mastery'

const item = (difficulty: string, ...knowledgeNodeIds: string[]) =>
  normalizePractice({ difficulty, knowledgeNodeIds })

// The third row is 0.5 × 0.85 × 0.72 = 0.306; in the second, 1.15 is cut to 1.
test.each([
  ['standard', 0.3, true, 0.72],
  ['challenge', 1, true, 1],
  ['foundation', 0.5, false, 0.306],
  ['standard', 0.9, false, 0.648],
])('a %s question with the score %d, correct: %s', (difficulty, score, isCorrect, expected) => {
  expect(getPracticeMasteryScore(item(difficulty), score, isCorrect)).toBeCloseTo(expected, 10)
})

test('grades move the mastery of the nodes that they name, and no other', () => {
  const nodes = ['a', 'b'].map((nodeId) => normalizeKnowledgeNode({ nodeId, masteryScore: 0.5 }))
  const grades = [
    { item: item('standard', 'a'), score: 0.3, isCorrect: true },
    { item: item('foundation', 'a', 'gone'), score: 0.5, isCorrect: false },
  ]
  // Node a gets the mean of 0.72 and 0.306, which is 0.513, so 0.5 × 0.68 + 0.513 × 0.32 =
  // 0.50416. The id gone matches no node and is ignored.
  const [moved, other] = applyGrades(nodes, grades, 7)
  expect(moved?.masteryScore).toBeCloseTo(0.50416, 10)
  expect(moved).toMatchObject({ correctCount: 1, wrongCount: 1, lastObservedAt: 7 })
  expect(moved?.masteryHistory).toHaveLength(1)
  expect(other).toBe(nodes[1])
})
