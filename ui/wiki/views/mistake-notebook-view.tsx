/*
 * Draws a notebook of mistakes from the evidence that belongs to the page. That evidence is
 * reduced to mistakes first, and the cards, the error counts and the counts per source are all
 * derived from the reduced list, so they agree with each other. Maps of the wiki's nodes and
 * sources turn the ids in the mistakes into titles and names. The sources beside the cards come
 * from the page's own ids, so a source is listed even if it has no mistakes.
 */
import { FolderKanban } from 'lucide-react'
import { isMistake } from '../pages/core-markdown'
import { getErrorTypeLabel } from '../pages/labels'
import { getNodeMap, getSourceEvidenceCounts } from '../pages/page-values'
import type { EvidenceItem } from '../record'
import { Heading, PageBody } from './blocks/layout'
import { SectionList } from './blocks/section-list'
import { countErrors, getPageEvidence } from './page-data'
import { Card, CountRows, Nothing, Paragraph, Words } from './rows'
import type { WikiPageViewProps } from './view-props'
import css from './views.module.css'

/**
 * Limits the cards only; the metric and both counts include the mistakes beyond the twelfth.
 */
const MAX_CARDS = 12

export function MistakeNotebookView(props: WikiPageViewProps) {
  const { page, intro, sections, knowledgeNodes, sources } = props
  // The filter must come before the counts below, or evidence that is not a mistake would be
  // counted in them.
  const mistakes = getPageEvidence(page, props).filter(isMistake)
  const errors = countErrors(mistakes)
  const counts = getSourceEvidenceCounts(mistakes)
  // Covers the whole wiki, since a mistake found through its source may name nodes that the page
  // does not list.
  const nodes = getNodeMap(knowledgeNodes)
  // Lets each card and each listed source find its record by id without searching the list again.
  const sourceOf = new Map(sources.map((source) => [source.fileId, source]))
  return (
    <PageBody
      intro={intro}
      hint={{
        icon: FolderKanban,
        title: '复盘方式',
        text: '先看重复出现的错因，再看同类知识点下的错题。错题页的目标不是存题，而是定位重复错误模式。',
      }}
      metrics={[
        { label: '错题条目', value: mistakes.length, tone: 'warning' },
        { label: '关联知识点', value: page.knowledgeNodeIds.length, tone: 'default' },
        { label: '资料来源', value: page.sourceFileIds.length, tone: 'success' },
      ]}
    >
      <div className={css.columns}>
        <div>
          {mistakes.slice(0, MAX_CARDS).map((item, index) => (
            <Mistake
              key={item.evidenceId}
              item={item}
              number={index + 1}
              sourceName={
                sourceOf.get(item.sourceFileId)?.fileName || item.sourceFileName || item.sourceFileId
              }
              nodeTitles={item.knowledgeNodeIds.flatMap((id) => nodes.get(id)?.title ?? [])}
            />
          ))}
          {mistakes.length === 0 && <Nothing>暂无结构化错题。</Nothing>}
        </div>
        <aside>
          <Heading>高频错因</Heading>
          {errors.length ? <CountRows counts={errors} /> : <Nothing>暂无错因统计。</Nothing>}
          <Heading>涉及资料</Heading>
          {page.sourceFileIds.map((fileId) => {
            // A listed id may have no source record. The empty object then leaves the name
            // undefined, so the card is titled by the id and its status is shown as pending.
            const { fileName, status = 'pending' } = sourceOf.get(fileId) ?? {}
            return (
              <Card key={fileId} title={fileName || fileId}>
                <Words words={[status, `错题 ${counts.get(fileId) ?? 0} 条`]} />
              </Card>
            )
          })}
          {page.sourceFileIds.length === 0 && <Nothing>暂无来源记录。</Nothing>}
        </aside>
      </div>
      <SectionList sections={sections} />
    </PageBody>
  )
}

interface MistakeProps {
  item: EvidenceItem
  /**
   * The position among the shown mistakes, starting at 1. It also forms the title of a mistake
   * without a label.
   */
  number: number
  /**
   * The name from the source record, or else the one stored with the evidence, or else the
   * source's id. Empty names are skipped as well.
   */
  sourceName: string
  /**
   * Ids without a known node are already left out, so this can be shorter than the item's list of
   * ids.
   */
  nodeTitles: string[]
}

/**
 * A missing prompt or a lack of error types is stated in words, while the diagnosis and the
 * feedback are passed on as they are.
 */
const Mistake = ({ item, number, sourceName, nodeTitles }: MistakeProps) => (
  <Card number={number} title={item.itemLabel || `错题 ${number}`} note={<Words words={[scoreText(item)]} />}>
    <Words words={[sourceName, ...nodeTitles]} />
    <h4>题目 / 作答任务</h4>
    <Paragraph text={item.prompt || '暂无题目信息。'} />
    <h4>错因与修正</h4>
    <Words words={item.errorTypes.length ? item.errorTypes.map(getErrorTypeLabel) : ['未标注错因']} />
    <Paragraph text={item.diagnosis} />
    <Paragraph text={item.teacherFeedback} />
  </Card>
)

function scoreText({ score, maxScore }: EvidenceItem): string {
  // Compares with undefined because 0 is a real score and must be shown.
  if (score === undefined) return '未评分'
  // A score of 3 with a maximum of 5 ends in "3/5"; without a maximum only the 3 is shown.
  return `得分 ${score}${maxScore === undefined ? '' : `/${maxScore}`}`
}
