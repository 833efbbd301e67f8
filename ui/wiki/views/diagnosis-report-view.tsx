/*
 * Draws a diagnosis report in a single pass from the wiki's records, without keeping any state.
 * The page's weak nodes are selected first, because the evidence is whatever links to them and the
 * error counts come from that evidence. The bar chart, the list of weak points, the donut and the
 * cards then read these three lists, and the metrics show their full lengths. Without nodes, the
 * evidence and errors are empty too, so the columns are left out and the zero metrics and the
 * page's own sections remain.
 */
import { ArrowRight, Target } from 'lucide-react'
import { getErrorTypeLabel } from '../pages/labels'
import { formatPercentage } from '../pages/page-values'
import type { KnowledgeNode } from '../record'
import { Heading, PageBody } from './blocks/layout'
import { NearList } from './blocks/near-list'
import { SectionList } from './blocks/section-list'
import { BarPlace, DonutPlace } from './charts/chart-places'
import { countErrors, getWeakPageNodes, isLinkedTo } from './page-data'
import { Actions, Card, CountRows, Nothing, Paragraph, Words } from './rows'
import type { WikiPageViewProps } from './view-props'
import css from './views.module.css'

/**
 * Limits the chart only; the list below it still receives every node.
 */
const MAX_BARS = 8
/**
 * Limits the cards only; the metric still counts the evidence beyond the sixth item.
 */
const MAX_EVIDENCE = 6

export function DiagnosisReportView({
  page,
  intro,
  sections,
  knowledgeNodes,
  evidenceItems,
}: WikiPageViewProps) {
  // The chart takes its bars from the front of this list, so its order decides which eight nodes
  // are compared.
  const nodes = getWeakPageNodes(page, knowledgeNodes)
  // Only links to nodes count here. Evidence that merely comes from one of the page's sources is
  // left out, unlike in getPageEvidence.
  const evidence = evidenceItems.filter(isLinkedTo(nodes))
  // Holds one entry for each error type, so its length in the metrics is the number of different
  // types and not of mistakes.
  const errors = countErrors(evidence)
  return (
    <PageBody
      intro={intro}
      hint={{
        icon: Target,
        title: '阅读顺序',
        text: '先看总体结论，再逐个核对薄弱点、错因和证据，最后确认后续训练重点。',
      }}
      metrics={[
        { label: '薄弱点', value: nodes.length, tone: 'warning' },
        { label: '证据条目', value: evidence.length, tone: 'default' },
        { label: '高频错因', value: errors.length, tone: 'success' },
      ]}
    >
      {nodes.length > 0 && (
        <div className={css.columns}>
          <div>
            <Heading>掌握度对比</Heading>
            <BarPlace
              unit="掌握度"
              isPercentage
              bars={nodes.slice(0, MAX_BARS).map(({ title, masteryScore }) => ({
                label: title,
                count: Math.round(masteryScore * 100),
              }))}
            />
            <Heading>薄弱点总览</Heading>
            <NearList items={nodes} keyOf={({ nodeId }) => nodeId} itemHeight={96}>
              {(node) => <WeakPoint node={node} />}
            </NearList>
          </div>
          <aside>
            <Heading>错因分布</Heading>
            {errors.length ? <DonutPlace slices={errors} /> : <Nothing>暂无错因统计。</Nothing>}
            <Heading>错因统计</Heading>
            {errors.length ? <CountRows counts={errors} /> : <Nothing>暂无错因统计。</Nothing>}
            <Heading>代表性证据</Heading>
            {evidence.slice(0, MAX_EVIDENCE).map(({ evidenceId, itemLabel, diagnosis, prompt }) => (
              <Card key={evidenceId} title={itemLabel || '证据'}>
                <Paragraph text={diagnosis} />
                <Paragraph text={prompt} />
              </Card>
            ))}
            {evidence.length === 0 && <Nothing>暂无结构化证据。</Nothing>}
          </aside>
        </div>
      )}
      <SectionList sections={sections} />
    </PageBody>
  )
}

/**
 * The note starts with the mastery and goes on with the labels of the node's error types, without
 * a limit on their number.
 */
const WeakPoint = ({ node }: { node: KnowledgeNode }) => (
  <Card
    title={node.title}
    note={
      <Words
        words={[
          `掌握度 ${formatPercentage(node.masteryScore)}`,
          ...node.dominantErrorTypes.map(getErrorTypeLabel),
        ]}
      />
    }
  >
    <Paragraph text={node.description} />
    <Actions icon={ArrowRight} actions={node.recommendedActions} />
  </Card>
)
