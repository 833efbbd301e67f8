/*
 * Chooses the component that draws a page's body from the kind of the page. The insight kinds come
 * from their own configuration and share one view. They are spread last into the map, so one that
 * repeated an earlier key would replace that view.
 */
import { kindOf, type PageOrKind } from './codes'
import { DefaultWikiView } from './default-wiki-view'
import { DiagnosisReportView } from './diagnosis-report-view'
import { insightPageKinds } from './insight/insight-config'
import { InsightWikiView } from './insight/insight-wiki-view'
import { KnowledgeCardView } from './knowledge-card-view'
import { MistakeNotebookView } from './mistake-notebook-view'
import { PracticePackView } from './practice/practice-pack-view'
import { ReviewPlanView } from './review-plan-view'
import { SourceReviewView } from './source-review-view'
import type { WikiPageView, WikiPageViewProps } from './view-props'

/** The views for kinds of pages that show more than their own text. */
export const wikiPageRendererRegistry: ReadonlyMap<string, WikiPageView> = new Map<string, WikiPageView>([
  ['diagnosis_report', DiagnosisReportView],
  ['practice_pack', PracticePackView],
  ['knowledge_card', KnowledgeCardView],
  ['source_review', SourceReviewView],
  ['mistake_notebook', MistakeNotebookView],
  ['review_plan', ReviewPlanView],
  ...[...insightPageKinds].map((kind): [string, WikiPageView] => [kind, InsightWikiView]),
])

/**
 * A kind without an entry gets the default view, so a new kind works before it has a view of its
 * own.
 */
export const getWikiPageRenderer = (page: PageOrKind): WikiPageView =>
  wikiPageRendererRegistry.get(kindOf(page)) ?? DefaultWikiView

/**
 * The map holds fixed components, so a page that keeps its kind keeps its view's state between
 * renders.
 */
export function renderWikiPageBody(props: WikiPageViewProps) {
  const View = getWikiPageRenderer(props.page)
  return <View {...props} />
}
