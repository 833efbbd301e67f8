// The labels and icons for the codes that the screens show.
import { Layers, type LucideIcon, NotebookPen, Sparkles, Target } from 'lucide-react'
import { cutText } from '../../../base/cut-text'
import { getPageKindLabel } from '../pages/labels'
import type { LearningWorkflowId, WikiPageRecord, WikiSourceStatus } from '../record'

const MAX_TITLE_CHARS = 24

export type InsightMode = 'knowledge' | 'practice' | 'evidence' | 'source'

export const workflowIcons: Record<LearningWorkflowId, LucideIcon> = {
  textbook_deep_review: Layers,
  exam_diagnosis: Target,
  mixed_score_boost: Sparkles,
  key_points_digest: NotebookPen,
}

const modeLabels: Partial<Record<string, string>> = {
  knowledge: '知识点',
  practice: '训练',
  evidence: '证据',
  source: '资料',
} satisfies Record<InsightMode, string>

const sourceStatusLabels: Partial<Record<string, string>> = {
  pending: '待索引',
  indexing: '索引中',
  indexed: '已索引',
  stale: '过期',
  failed: '失败',
} satisfies Record<WikiSourceStatus, string>

export const getModeLabel = (mode: string): string | undefined => modeLabels[mode]

export const getSourceStatusLabel = (status: string): string => sourceStatusLabels[status] ?? status

/** Returns the label of a page's kind. */
export const getWikiPageKindLabel = (page: PageOrKind): string => getPageKindLabel(kindOf(page))

export type PageOrKind = Partial<Pick<WikiPageRecord, 'pageKind'>> | string

/** A page without a kind was written by the learner. */
export const kindOf = (page: PageOrKind): string =>
  (typeof page === 'string' ? page : (page.pageKind ?? '')).trim() || 'manual_note'

/** Returns the first line of the learner's request as its title. */
export const buildRequestTitle = (prompt = ''): string =>
  cutText(prompt.trim().split('\n')[0] || '学习生成', MAX_TITLE_CHARS)
