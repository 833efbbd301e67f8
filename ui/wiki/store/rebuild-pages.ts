/*
 * Derives the diagnosis and practice pages again from the nodes, evidence and questions in the
 * record, without asking a model. What only a model could supply, such as the report's title and
 * summary, is taken over from the current pages, so these are read before they are replaced. The
 * result is a new record, and storing it is left to the caller.
 */
import {
  buildLearningDiagnosisAnalysisPages,
  buildLearningDiagnosisPracticePage,
  type LearningPageInput,
} from '../pages'
import {
  buildLearningDiagnosisTemplatePlan,
  getLearningDiagnosisGeneratedPageKinds,
  normalizePage,
  type TemplatePlanEntry,
  toTemplatePlanItems,
  type WikiPageKind,
  type WikiPageRecord,
  type WikiRecord,
} from '../record'
import { replaceGeneratedPages } from './pages'

/** Writes the pages about the whole wiki again from its current data. Returns undefined before the first diagnosis. */
export function rebuildPages(
  wiki: WikiRecord,
  compiledAt: number,
): { wiki: WikiRecord; pageIds: string[] } | undefined {
  const { knowledgeNodes, evidenceItems, practiceItems, templatePlan } = wiki
  // Nodes alone don't prove a diagnosis, since sections of generation requests add nodes too.
  if (knowledgeNodes.length === 0 || evidenceItems.length === 0) return undefined
  const input = { wiki, knowledgeNodes, evidenceItems, practiceItems }
  const plan = buildLearningDiagnosisTemplatePlan(input, templatePlan?.items)
  // Pages of these kinds are replaced even if no new page is built for them, so an outdated one
  // doesn't linger.
  const kinds = getLearningDiagnosisGeneratedPageKinds(input, templatePlan?.items)
  const pages = buildPages({ ...input, planItems: plan, compiledAt })
  return {
    wiki: {
      ...wiki,
      pages: replaceGeneratedPages(wiki, pages, kinds),
      templatePlan: templatePlan && {
        ...templatePlan,
        generatedAt: compiledAt,
        items: toTemplatePlanItems(plan),
      },
    },
    pageIds: pages.map(({ pageId }) => pageId),
  }
}

function buildPages(input: LearningPageInput & { planItems: TemplatePlanEntry[] }): WikiPageRecord[] {
  const { wiki, practiceItems = [] } = input
  // The first match is the latest, since pages are stored newest first.
  const findNewest = (kind: WikiPageKind) => wiki.pages.find(({ pageKind }) => pageKind === kind)
  const report = findNewest('diagnosis_report')
  const analysisPages = buildLearningDiagnosisAnalysisPages({
    ...input,
    citations: report?.citations,
    diagnosisQuery: report?.query,
    serviceId: report?.compileServiceId,
    modelId: report?.compileModelId,
  }).map((page) =>
    // The title and summary of the report come from the model.
    page.pageId === report?.pageId ? { ...page, title: report.title, summary: report.summary } : page,
  )
  // The new page names the service and model of the old pack, as its questions aren't generated
  // anew here.
  const pack = findNewest('practice_pack')
  const practicePages = practiceItems.length
    ? [
        buildLearningDiagnosisPracticePage({
          ...input,
          practiceItems,
          serviceId: pack?.compileServiceId,
          modelId: pack?.compileModelId,
        }),
      ]
    : []
  return [...analysisPages, ...practicePages].map(normalizePage)
}
