/*
 * Shows which files a page draws on, what state they are in and which evidence came from them. The
 * page's `sourceFileIds` select both the sources and the evidence from the lists of the whole
 * wiki. The evidence is then counted per file, and each source card gets its own count.
 */
import { FileText } from 'lucide-react'
import { titleWhenCut } from '../../kit'
import { getErrorTypeLabel } from '../pages/labels'
import { countValues, getSourceEvidenceCounts } from '../pages/page-values'
import type { WikiSource } from '../record'
import { Heading, PageBody } from './blocks/layout'
import { DonutPlace } from './charts/chart-places'
import { getSourceStatusLabel } from './codes'
import { Card, Nothing, Paragraph, Words } from './rows'
import type { WikiPageViewProps } from './view-props'
import css from './views.module.css'

/**
 * Limits only the cards in the side column. The counts on the source cards include the evidence
 * beyond it.
 */
const MAX_EVIDENCE = 8
const SLICE_COLORS = 5

/** Shows only the records, since the page's own text has the same content. */
export function SourceReviewView({ page, intro, evidenceItems, sources }: WikiPageViewProps) {
  // Should two sources share an id, the later one wins.
  const sourceOf = new Map(sources.map((source) => [source.fileId, source]))
  // Keeps the order of the page's ids and drops those without a source: for the ids f and gone,
  // where only f exists, the result is the one source f.
  const pageSources = page.sourceFileIds.flatMap((fileId) => sourceOf.get(fileId) ?? [])
  // Compares with the page's ids, not with the sources found above, so evidence from a file that
  // has no source record still shows.
  const evidence = evidenceItems.filter(({ sourceFileId }) => page.sourceFileIds.includes(sourceFileId))
  const evidenceCounts = getSourceEvidenceCounts(evidence)
  // Groups by the raw status. The readable label is looked up only for the legend, so two statuses
  // with the same label remain separate slices.
  const statusCounts = countValues(pageSources.map(({ status }) => status))
  return (
    <PageBody
      intro={intro}
      hint={{
        icon: FileText,
        title: '资料复盘',
        text: '先确认原始资料是否完整，再判断哪些来源已经进入索引、哪些证据已经映射到诊断结论。',
      }}
    >
      <div className={css.columns}>
        <div>
          <Heading>来源状态</Heading>
          <DonutPlace
            colorCount={SLICE_COLORS}
            slices={[...statusCounts].map(([status, count]) => ({
              label: status,
              legend: getSourceStatusLabel(status),
              count,
            }))}
          />
          <div className={css.cards}>
            {pageSources.map((source) => (
              <Source
                key={source.fileId}
                source={source}
                evidenceCount={evidenceCounts.get(source.fileId) ?? 0}
              />
            ))}
          </div>
        </div>
        <aside>
          <Heading>证据映射</Heading>
          {evidence.slice(0, MAX_EVIDENCE).map(({ evidenceId, itemLabel, diagnosis, errorTypes }) => (
            <Card key={evidenceId} title={itemLabel || '证据'}>
              <Paragraph text={diagnosis} />
              <Words words={errorTypes.map(getErrorTypeLabel)} />
            </Card>
          ))}
          {evidence.length === 0 && <Nothing>暂无已映射证据。</Nothing>}
        </aside>
      </div>
    </PageBody>
  )
}

function Source({ source, evidenceCount }: { source: WikiSource; evidenceCount: number }) {
  // The defaults replace only undefined values. `isMissing || undefined` below removes the
  // attribute when the file is present, where React would otherwise write "false" into it.
  const { fileId, fileName, subjectId = 'other', status, chunkCount = 0, lastIndexedAt, isMissing } = source
  return (
    <article className={css.card}>
      <header>
        <h3 className={css.oneLine} {...titleWhenCut}>
          {fileName || fileId}
        </h3>
        <Words words={[getSourceStatusLabel(status)]} />
      </header>
      <Words words={[subjectId]} />
      <ul className={css.facts}>
        <li>块数 {chunkCount}</li>
        <li>{lastIndexedAt ? `索引 ${new Date(lastIndexedAt).toLocaleDateString()}` : '未索引'}</li>
        <li>证据 {evidenceCount}</li>
        <li data-is-bad={isMissing || undefined}>{isMissing ? '文件缺失' : '文件正常'}</li>
      </ul>
    </article>
  )
}
