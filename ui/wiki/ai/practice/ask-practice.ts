/*
 * Asks a model for practice questions on a learner's weak nodes. The question carries the learner
 * profile and, for each node, its details with a few pieces of evidence. The reply is read with a
 * schema built on the shared exercise fields, and requireValue handles a failed reply or one
 * without practices.
 */
import { z } from 'zod/mini'
import type { KnowledgeNode, PracticeDifficulty, WikiRecord } from '../../record'
import { type Asker, ask, records, requireValue, text } from '../asking'
import { exerciseFields } from './exercise-fields'

/**
 * Evidence is taken in stored order, so with six pieces for a node the last two are left out.
 */
const MAX_EVIDENCE_PER_NODE = 4

/**
 * The model names a node by title, not by id; generatePractice matches the title to a node.
 */
const practice = z.object({
  practices: records({
    nodeTitle: text,
    subjectId: text,
    ...exerciseFields,
  }),
})

export async function askPractice(
  asker: Asker,
  { learnerProfile, evidenceItems }: WikiRecord,
  nodes: KnowledgeNode[],
  { difficulty, countPerNode }: { difficulty: PracticeDifficulty; countPerNode: number },
) {
  const answer = await ask(asker, {
    prompt: [
      '请为个人学习诊断知识库生成针对训练题。',
      '每道题都必须对准真实的薄弱点和错因，检验是否真正掌握，而不是机械重复。',
      `每个薄弱点生成 ${countPerNode} 道题；难度：${difficulty}。`,
      '输出必须包含答案、解析和评分要点。',
    ],
    system: 'You generate targeted practice for a learner. Return strict JSON and keep questions verifiable.',
    payload: {
      learnerProfile,
      weakNodes: nodes.map((node) => ({
        nodeId: node.nodeId,
        title: node.title,
        subjectId: node.subjectId,
        nodeType: node.nodeType,
        description: node.description,
        masteryScore: node.masteryScore,
        errorTypes: node.dominantErrorTypes,
        evidence: evidenceItems
          .filter(({ knowledgeNodeIds }) => knowledgeNodeIds.includes(node.nodeId))
          .slice(0, MAX_EVIDENCE_PER_NODE),
      })),
    },
    maxChars: 26_000,
    schema: practice,
  })
  const { practices } = requireValue(
    answer,
    { failed: 'Practice generation failed', empty: '没有生成可用训练题。' },
    (value) => value.practices.length === 0,
  )
  return practices
}
