/*
 * Draws the nodes of a page as cards, with their mastery over time above and the titles of their
 * prerequisites and related nodes below. The page's nodes supply the history, the cards and the
 * ids of linked nodes, and those ids are then resolved through a map of the whole wiki. The trend
 * is drawn even if the page has no nodes, from an empty list of points, whereas the cards and
 * lists of titles disappear when empty.
 */
import { BookOpen, CircleDot } from 'lucide-react'
import { formatPercentage } from '../pages/page-values'
import type { KnowledgeNode } from '../record'
import { Heading, PageBody } from './blocks/layout'
import { SectionGrid } from './blocks/section-list'
import { TrendPlace } from './charts/chart-places'
import { getPageNodes } from './page-data'
import { Actions, Card, Paragraph, Words } from './rows'
import type { WikiPageViewProps } from './view-props'
import css from './views.module.css'

/**
 * Taken from the end of each node's history, so that one long history cannot crowd out the others.
 */
const MAX_POINTS_OF_NODE = 6
/**
 * Applied after the histories are joined, again from the end. Five nodes with six values each give
 * 30 points, of which the first six are dropped, so the first node is then missing from the trend.
 */
const MAX_POINTS = 24

export function KnowledgeCardView({ page, intro, sections, knowledgeNodes }: WikiPageViewProps) {
  // These nodes keep the order of the wiki and are not sorted by weakness.
  const nodes = getPageNodes(page, knowledgeNodes)
  // Built from all nodes of the wiki, since a prerequisite or related node need not belong to this
  // page.
  const titleOf = new Map(knowledgeNodes.map(({ nodeId, title }) => [nodeId, title]))
  // An id without a node adds nothing, because flatMap flattens the empty array away. If only a
  // and c are known, the ids a, b and c give two titles.
  const titles = (ids: string[]) => ids.flatMap((id) => titleOf.get(id) ?? [])
  return (
    <PageBody
      intro={intro}
      hint={{
        icon: BookOpen,
        title: '卡片用途',
        text: '这类页面适合沉淀单个知识点的定义、易错原因、例题和修正策略，后续可复用到更多学习模板。',
      }}
    >
      <section className={css.block}>
        <Heading>掌握度趋势</Heading>
        <TrendPlace points={trendOf(nodes)} unit="掌握度" />
      </section>
      {nodes.length > 0 && (
        <div className={css.cards}>
          {nodes.map(({ nodeId, title, description, masteryScore, recommendedActions }) => (
            <Card
              key={nodeId}
              title={title}
              note={<Words words={[`掌握度 ${formatPercentage(masteryScore)}`]} />}
            >
              <Paragraph text={description} />
              <Actions icon={CircleDot} actions={recommendedActions} />
            </Card>
          ))}
        </div>
      )}
      <Titles heading="前置知识" titles={titles(nodes.flatMap((node) => node.prerequisiteNodeIds))} />
      <Titles heading="关联知识" titles={titles(nodes.flatMap((node) => node.relatedNodeIds))} />
      <SectionGrid sections={sections} />
    </PageBody>
  )
}

/** Returns the latest mastery values of every node, one node after the other. */
export const trendOf = (nodes: readonly KnowledgeNode[]) =>
  nodes
    .flatMap(({ masteryHistory }) => masteryHistory.slice(-MAX_POINTS_OF_NODE))
    .slice(-MAX_POINTS)
    .map(({ timestamp, masteryScore }) => ({
      date: new Date(timestamp).toLocaleDateString(),
      value: Math.round(masteryScore * 100),
    }))

/** Shows titles as they are listed. A title occurs several times if several nodes name it. */
const Titles = ({ heading, titles }: { heading: string; titles: string[] }) =>
  titles.length > 0 && (
    <section className={css.block}>
      <Heading>{heading}</Heading>
      <div className={css.tags}>
        {titles.map((title, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: titles may repeat
          <span key={index} className="sivu-tag" title={title}>
            {title}
          </span>
        ))}
      </div>
    </section>
  )
