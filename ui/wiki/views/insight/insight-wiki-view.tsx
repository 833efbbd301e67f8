/*
 * Draws the shared layout of the insight pages by combining the entry for the page's kind with the
 * records that the page covers. The weak nodes are found first, since the practice may be selected
 * through them; the evidence then yields the error counts. The full lists go to the metrics, while
 * each column receives its own shortened items from buildInsightItems. Nothing is stored between
 * renders, so new props are enough to update the page.
 */
import { Progress } from '@mantine/core'
import { meanBy } from 'es-toolkit'
import { FormulaText } from '../../../markdown'
import { getErrorTypeLabel } from '../../pages/labels'
import { formatPercentage } from '../../pages/page-values'
import type { KnowledgeNode } from '../../record'
import { Heading, PageBody, type WikiMetric } from '../blocks/layout'
import { SectionGrid } from '../blocks/section-list'
import { getModeLabel, type InsightMode } from '../codes'
import { countCompleted, countErrors, getPageEvidence, getPagePractice, getWeakPageNodes } from '../page-data'
import { Card, CountRows, Nothing, Paragraph, Words } from '../rows'
import type { WikiPageViewProps } from '../view-props'
import css from '../views.module.css'
import { type InsightPageKind, insightConfigMap } from './insight-config'
import { buildInsightItems, type InsightData, type InsightItem } from './insight-items'

/**
 * Limits the mastery overview; the number of nodes in the metrics is not cut.
 */
const MAX_NODES = 6
/**
 * Keeps the most frequent error types, as countErrors puts them first.
 */
const MAX_ERRORS = 6

/** The view for eleven kinds of pages, which differ only in what they show first. */
export function InsightWikiView(props: WikiPageViewProps) {
  // The props are also kept whole because getPageEvidence reads the nodes, evidence and sources
  // from them.
  const { page, intro, sections, knowledgeNodes, practiceItems, sources } = props
  // The cast is unchecked, so this view must only receive pages whose kind is in insightConfigMap.
  // For another kind the entry would be undefined and reading its icon would throw.
  const config = insightConfigMap[page.pageKind as InsightPageKind]
  const nodes = getWeakPageNodes(page, knowledgeNodes)
  // The lists stay uncut here, because the metrics and error counts must cover more than the six
  // items that a column shows.
  const data: InsightData = {
    nodes,
    practice: getPagePractice(page, nodes, practiceItems),
    evidence: getPageEvidence(page, props),
    sources: sources.filter(({ fileId }) => page.sourceFileIds.includes(fileId)),
  }
  const errors = countErrors(data.evidence)
  // The first node is taken as the weakest, which relies on the order from getWeakPageNodes. It is
  // undefined for a page without nodes, and the mastery overview is then left out.
  const [weakest] = nodes
  return (
    <PageBody
      intro={intro}
      hint={{ icon: config.icon, title: config.hintTitle, text: config.hintText }}
      metrics={metricsOf(config.primaryMode, data)}
    >
      <div className={css.halves}>
        <div>
          {weakest && (
            <>
              <Heading note={`最弱 ${formatPercentage(weakest.masteryScore)}`}>掌握度概览</Heading>
              {nodes.slice(0, MAX_NODES).map((node) => (
                <Mastery key={node.nodeId} node={node} />
              ))}
            </>
          )}
          <InsightCollectionSection
            title={config.primaryTitle}
            mode={config.primaryMode}
            items={buildInsightItems(config.primaryMode, data)}
          />
        </div>
        <div>
          {errors.length > 0 && (
            <>
              <Heading>高频问题</Heading>
              <CountRows counts={errors.slice(0, MAX_ERRORS)} />
            </>
          )}
          <InsightCollectionSection
            title={config.secondaryTitle}
            mode={config.secondaryMode}
            items={buildInsightItems(config.secondaryMode, data)}
          />
        </div>
      </div>
      <SectionGrid sections={sections} />
    </PageBody>
  )
}

/**
 * Returns three metrics: the nodes, a count that depends on the primary mode, and the progress of
 * practice or else the average mastery.
 */
function metricsOf(mode: InsightMode, { nodes, practice, evidence, sources }: InsightData): WikiMetric[] {
  // The knowledge mode counts evidence, since the first metric already shows the number of nodes.
  const second = {
    source: { label: '资料', value: sources.length },
    practice: { label: '训练', value: practice.length },
    evidence: { label: '证据', value: evidence.length },
    knowledge: { label: '证据', value: evidence.length },
  }[mode]
  // The mean of an empty list would be NaN, so 0 stands in for it. Two nodes with 0.4 and 0.7 give
  // 0.55.
  const average = nodes.length ? meanBy(nodes, ({ masteryScore }) => masteryScore) : 0
  // With practice the last metric is a fraction such as 2/5, where two of five items are
  // completed. The average only appears if there is no practice.
  return [
    { label: '知识点', value: nodes.length, tone: nodes.length ? 'warning' : 'default' },
    { label: second.label, value: second.value, tone: 'default' },
    practice.length
      ? { label: '已完成训练', value: `${countCompleted(practice)}/${practice.length}`, tone: 'success' }
      : { label: '平均掌握度', value: formatPercentage(average), tone: 'warning' },
  ]
}

/**
 * Shows one node with its mastery both as text and as a bar, and with at most three of its error
 * types.
 */
function Mastery({
  node: { title, description, masteryScore, dominantErrorTypes },
}: {
  node: KnowledgeNode
}) {
  // Mastery is a fraction, while the bar expects 0 to 100, so 0.45 fills 45 percent. The bar has
  // no text of its own and takes the node's title as its accessible name.
  return (
    <article className={css.mastery}>
      <h3 title={title}>
        <FormulaText text={title} />
      </h3>
      {formatPercentage(masteryScore)}
      <Progress value={masteryScore * 100} aria-label={title} />
      <Paragraph text={description} />
      {dominantErrorTypes.length > 0 && (
        <Words words={dominantErrorTypes.slice(0, 3).map(getErrorTypeLabel)} />
      )}
    </article>
  )
}

interface InsightCollectionSectionProps {
  title: string
  /**
   * Only chooses the label beside the heading; the items were already selected for this mode.
   */
  mode: InsightMode
  items: InsightItem[]
}

/**
 * Needs a label for each tone that an item can have. The wording is shared by all modes: completed
 * practice and correct evidence get the same one.
 */
const toneLabels = { default: '已关联', success: '已回收', warning: '关注' }

/**
 * The heading stays when there are no items, with a notice below it, so the column does not lose a
 * section without explanation.
 */
export const InsightCollectionSection = ({ title, mode, items }: InsightCollectionSectionProps) => (
  <section>
    <Heading note={getModeLabel(mode)}>{title}</Heading>
    {items.map((item) => (
      <Card
        key={item.id}
        title={item.title}
        note={
          <small className={css.tone} data-tone={item.tone}>
            {toneLabels[item.tone]}
          </small>
        }
      >
        <Paragraph text={item.summary} />
        <Words words={item.meta} />
      </Card>
    ))}
    {items.length === 0 && <Nothing>当前还没有可展示的数据。</Nothing>}
  </section>
)
