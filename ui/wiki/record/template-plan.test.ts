/*
 * Checks which extension pages the plan enables, building each wiki with normalizeWiki so that the
 * rules see complete records. Prior items stand for the choices of a model and are normalised in
 * the same way.
 */
import { expect, test } from 'vitest'
import {
  buildLearningDiagnosisTemplatePlan,
  getLearningDiagnosisGeneratedPageKinds,
  normalizeTemplatePlanItem,
  normalizeWiki,
  type WikiRecord,
} from '.'

const planOf = (value: Partial<Record<keyof WikiRecord, unknown>>, prior: object[] = []) => {
  const wiki = normalizeWiki(value)
  return buildLearningDiagnosisTemplatePlan(wikiInput(wiki), prior.map(normalizeTemplatePlanItem))
}

/**
 * The spread supplies the lists of nodes, evidence and practice that the plan expects beside the
 * wiki.
 */
const wikiInput = (wiki: WikiRecord) => ({ wiki, ...wiki })

const extensionsOf = (plan: ReturnType<typeof planOf>) =>
  plan.filter(({ pageRole, enabled }) => pageRole === 'extension' && enabled).map(({ pageKind }) => pageKind)

test('the rules switch on what the data call for', () => {
  // Two homework names and one notes name reach the limits for homework and notes, but three
  // sources stay below the four that a score plan needs.
  const sources = ['周一作业', '周二作业', '课堂笔记'].map((fileName, i) => ({ fileId: `${i}`, fileName }))
  expect(extensionsOf(planOf({ sources }))).toEqual([
    'error_type_analysis',
    'knowledge_framework',
    'daily_weakness_tracker',
  ])
  // The score limit is exclusive: 0.55 enables nothing, 0.54 does.
  const node = { title: 'x', masteryScore: 0.55, evidenceCount: 2 }
  expect(extensionsOf(planOf({ knowledgeNodes: [node] }))).toEqual([])
  expect(extensionsOf(planOf({ knowledgeNodes: [{ ...node, masteryScore: 0.54 }] }))).toEqual([
    'topic_breakthrough',
  ])
  expect(getLearningDiagnosisGeneratedPageKinds()).toHaveLength(17)
  expect(getLearningDiagnosisGeneratedPageKinds(wikiInput(normalizeWiki({})))).toHaveLength(6)
})

test('the model can switch a page on, and never off', () => {
  const plan = planOf({ subjectIds: ['english'] }, [
    { pageKind: 'reading_focus', enabled: false, reasons: ['no'], priority: 3 },
    { pageKind: 'stage_score_review', enabled: true, reasons: ['yes'] },
  ])
  const entry = (kind: string) => plan.find(({ pageKind }) => pageKind === kind)
  // The rule for English wins over the disabled item, whose reason is ignored though its priority
  // is kept.
  expect(entry('reading_focus')).toMatchObject({ enabled: true, source: 'rule', priority: 3 })
  expect(entry('reading_focus')?.reasons).toHaveLength(1)
  expect(entry('stage_score_review')).toMatchObject({ enabled: true, source: 'merged', reasons: ['yes'] })
})
