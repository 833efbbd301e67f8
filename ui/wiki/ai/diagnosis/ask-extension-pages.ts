/*
 * Lets the model judge which optional pages of a diagnosis are worth writing. The rules make a
 * plan first, and its extension pages are sent as candidates together with the verdict and reasons
 * of the rules. The model's choices come back as plan items marked with their source, for the
 * caller to combine with the rules in a second plan.
 */
import { z } from 'zod/mini'
import {
  buildLearningDiagnosisTemplatePlan,
  normalizeTemplatePlanItem,
  type TemplatePlanInput,
  type TemplatePlanItem,
} from '../../record'
import { type Asker, ask, flag, number, records, text } from '../asking'
import { describeSubjects } from '../learner'

const planning = z.object({
  recommendations: records({ pageKind: text, enabled: flag, reason: text, priority: number }),
})

/** Returns undefined when the model could not be asked. The rules then choose the pages alone. */
export async function askExtensionPages(
  asker: Asker,
  input: TemplatePlanInput,
): Promise<TemplatePlanItem[] | undefined> {
  // Only the first 6 nodes and 12 evidence items are sent, in the order given, which keeps the
  // payload small.
  const { wiki, knowledgeNodes, evidenceItems, practiceItems = [] } = input
  const answer = await ask(asker, {
    prompt: [
      '请决定学习诊断知识库的页面安排。',
      '核心页面始终保留，不由你决定；你只判断扩展页面是否值得生成。',
      '只能在 candidatePages 给出的扩展页面中选择，不要创造新的页面类型。',
      '请综合资料类型、科目特点、学习目标、当前薄弱点和错因分布来判断。',
    ],
    system:
      'You are a product planner for a personal learning diagnosis wiki. Only decide which candidate extension pages should be enabled. Return strict JSON.',
    payload: {
      learnerProfile: wiki.learnerProfile,
      subjects: describeSubjects(wiki),
      sourceFiles: wiki.sources.map(({ fileName, classify }) => ({ fileName, classify })),
      weakNodes: knowledgeNodes.slice(0, 6).map((node) => ({
        title: node.title,
        subjectId: node.subjectId,
        masteryScore: node.masteryScore,
        errorTypes: node.dominantErrorTypes,
        evidenceCount: node.evidenceCount,
      })),
      evidenceSummary: evidenceItems.slice(0, 12).map(({ subjectId, prompt, errorTypes, diagnosis }) => ({
        subjectId,
        prompt,
        errorTypes,
        diagnosis,
      })),
      practiceCount: practiceItems.length,
      candidatePages: buildLearningDiagnosisTemplatePlan(input)
        .filter(({ pageRole }) => pageRole === 'extension')
        .map(({ pageKind, title, description, enabled, reasons }) => ({
          pageKind,
          title,
          description,
          ruleEnabled: enabled,
          ruleReasons: reasons,
        })),
    },
    maxChars: 24_000,
    schema: planning,
  })
  // Comes before the cases below, since a cancelled job would otherwise go on with the pages of
  // the rules alone.
  asker.job.signal.throwIfAborted()
  // An empty list differs from undefined: the model was asked but recommended nothing usable. The
  // caller then still records the strategy as 'rule+model'.
  if (answer.kind === 'unusable') return []
  if (answer.kind !== 'value') return undefined
  // Recommendations without a page kind can't be matched to a page and are dropped. The single
  // reason becomes a list, as plan items hold several.
  return answer.value.recommendations
    .filter(({ pageKind }) => pageKind)
    .map(({ reason, ...item }) => normalizeTemplatePlanItem({ ...item, reasons: [reason], source: 'model' }))
}
