// Diagnoses the learner from the ready sources: finds weak points and the evidence for them, and writes the pages about
// them.
import type { RetrievalHit } from '../../../../bridge/ai'
import { generatepid } from '../../../common/ids'
import { buildLearningDiagnosisAnalysisPages } from '../../pages'
import {
  buildLearningDiagnosisTemplatePlan,
  getLearningDiagnosisGeneratedPageKinds,
  normalizePage,
  subjectLabels,
  type TemplatePlanEntry,
  type TemplatePlanInput,
  type TemplatePlanItem,
  toTemplatePlanItems,
  type WikiPageRecord,
  type WikiRecord,
} from '../../record'
import { type PageGroup, replaceGeneratedPages } from '../../store/pages'
import type { ReadyFile } from '../../store/sources'
import type { DiagnosisResult, ReadOptions } from '../../store/types'
import { buildCitations, retrieveHits, type SourceAsker } from '../asking'
import { askDiagnosis } from './ask-diagnosis'
import { askExtensionPages } from './ask-extension-pages'
import { buildDiagnosedRecords, type DatedDiagnosis, dateDiagnosis } from './diagnosed-records'

/**
 * Bounds the retrieval: up to 6 candidates and 4 chunks per file, and 28 chunks in total, before
 * maxHits keeps 24.
 */
const LIMITS = {
  topKPerFile: 6,
  maxChunksPerFile: 4,
  maxChunksTotal: 28,
  similarityThreshold: 0.18,
  maxHits: 24,
}

/**
 * Retrieves passages, asks for the diagnosis, asks for the extension pages and then stores
 * everything in one change. Nothing is written to the wiki before that change, so an error in an
 * earlier step leaves the wiki as it was.
 */
export async function diagnose(
  asker: SourceAsker,
  files: ReadyFile[],
  group: PageGroup = {},
): Promise<DiagnosisResult> {
  const { job, options } = asker
  job.showStep('检索资料')
  const query = buildDiagnosisQuery(job.wiki)
  const hits = await retrieveHits(asker, files, query, LIMITS)
  // Without passages the model would have nothing to ground its findings on, so it isn't asked at
  // all.
  if (hits.length === 0) throw new Error('没有检索到可用于诊断的资料内容。')

  job.showStep('诊断薄弱点')
  // Ids and time are fixed here, before the answer is first applied. Every later use must share
  // this object, or the same finding would get different ids.
  const diagnosis = dateDiagnosis(await askDiagnosis(asker, job.wiki, files, hits))
  const { wiki } = job
  job.showStep('安排页面')
  const modelItems = await askExtensionPages(asker, {
    wiki,
    practiceItems: wiki.practiceItems,
    ...buildDiagnosedRecords(wiki, diagnosis),
  })

  // The run id is also made outside applyDiagnosis, which may run more than once.
  const run = { runId: generatepid(), finishedAt: Date.now() }
  const findings = { diagnosis, modelItems, hits, query, files, group, options, run }
  // The findings are applied to the job's wiki for the returned ids and counts, and again inside
  // the change to the wiki that is current then. This keeps edits made while the model was
  // answering.
  const { knowledgeNodes, evidenceItems, pages } = applyDiagnosis(job.wiki, findings)
  await job.change((current) => applyDiagnosis(current, findings).wiki)
  const pageIds = pages.map(({ pageId }) => pageId)
  return {
    pageIds,
    pageId: pageIds[0],
    nodeCount: knowledgeNodes.length,
    evidenceCount: evidenceItems.length,
  }
}

interface Findings {
  diagnosis: DatedDiagnosis
  modelItems: TemplatePlanItem[] | undefined
  hits: RetrievalHit[]
  query: string
  files: ReadyFile[]
  group: PageGroup
  options: ReadOptions
  run: { runId: string; finishedAt: number }
}

/**
 * Builds a new wiki record from the findings without changing the given one. It must not ask the
 * model or make ids itself, because it is run for the result and again for the stored change.
 */
function applyDiagnosis(wiki: WikiRecord, findings: Findings) {
  const { diagnosis, modelItems, options, run } = findings
  const { time } = diagnosis
  const records = buildDiagnosedRecords(wiki, diagnosis)
  const { knowledgeNodes, evidenceItems } = records
  const input = { wiki, ...records, practiceItems: wiki.practiceItems }
  // The plan is built anew with the model's items. Without them, the rules decide alone.
  const plan = buildLearningDiagnosisTemplatePlan(input, modelItems)
  const pages = buildPages(input, findings, plan)
  // New nodes come first, followed by the old ones worth keeping. Evidence is replaced as a whole,
  // while fields not named here, such as the practice items, stay as they are.
  const changed: WikiRecord = {
    ...wiki,
    knowledgeNodes: [...knowledgeNodes, ...findKeptNodes(wiki, knowledgeNodes)],
    evidenceItems,
    pages: replaceGeneratedPages(wiki, pages, ANALYSIS_KINDS),
    templatePlan: {
      strategy: modelItems ? 'rule+model' : 'rule-only',
      generatedAt: time,
      serviceId: options.serviceId,
      modelId: options.modelId,
      items: toTemplatePlanItems(plan),
    },
    lastRun: {
      ...run,
      runType: 'diagnosis',
      status: 'completed',
      startedAt: time,
      fileIds: findings.files.map(({ fileId }) => fileId),
      processedCount: evidenceItems.length,
      failedCount: 0,
    },
  }
  return { wiki: changed, knowledgeNodes, evidenceItems, pages }
}

/** The page kinds that a new diagnosis replaces. The practice pack is kept, since its questions are. */
const ANALYSIS_KINDS = getLearningDiagnosisGeneratedPageKinds().filter((kind) => kind !== 'practice_pack')

/**
 * The group is spread after the page, so its fields win. Only the report page takes its title and
 * summary from the model, and an empty one leaves the default in place.
 */
function buildPages(
  input: TemplatePlanInput,
  { diagnosis, hits, query, group, options }: Findings,
  planItems: TemplatePlanEntry[],
): WikiPageRecord[] {
  const { reportTitle, reportSummary } = diagnosis.answer
  return buildLearningDiagnosisAnalysisPages({
    ...input,
    planItems,
    citations: buildCitations(hits),
    diagnosisQuery: query,
    compiledAt: diagnosis.time,
    serviceId: options.serviceId,
    modelId: options.modelId,
  }).map((page) =>
    normalizePage({
      ...page,
      ...group,
      ...(page.pageKind === 'diagnosis_report' && {
        title: reportTitle || page.title,
        summary: reportSummary || page.summary,
      }),
    }),
  )
}

/**
 * Finds the old nodes to keep: those of generation requests, and those with practice, whose mastery and history would
 * be lost.
 */
function findKeptNodes({ knowledgeNodes, practiceItems }: WikiRecord, newNodes: { nodeId: string }[]) {
  // A node found again has kept its old id, so it is already among the new ones and must not be
  // added twice.
  const newIds = new Set(newNodes.map(({ nodeId }) => nodeId))
  const practisedIds = new Set(practiceItems.flatMap(({ knowledgeNodeIds }) => knowledgeNodeIds))
  // For example, old nodes n1, n2 and n3 with n1 found again and n2 used in practice leave only n2
  // here. Unless it belongs to a request, n3 is dropped.
  return knowledgeNodes.filter(
    ({ nodeId, requestId }) => !newIds.has(nodeId) && (requestId || practisedIds.has(nodeId)),
  )
}

/**
 * Builds the search text from the profile. Unset fields give an empty value and are filtered out,
 * so no label stands without its content.
 */
export function buildDiagnosisQuery({ learnerProfile, subjectIds }: WikiRecord): string {
  const { gradeLevel, examSystem, goals } = learnerProfile
  return [
    '分析学习资料中的错题、作业反馈、考试表现和薄弱点。',
    gradeLevel && `年级：${gradeLevel}`,
    examSystem && `体系：${examSystem}`,
    goals && `目标：${goals}`,
    `科目：${subjectIds.map((id) => subjectLabels[id]).join('、')}`,
  ]
    .filter(Boolean)
    .join('\n')
}
