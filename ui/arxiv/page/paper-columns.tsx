/*
 * Defines the columns of the paper table: what value each has, how wide it is and how its cell is
 * drawn. Long texts go through `ShortText`, which keeps rows to one line, and the cells that act
 * on a paper receive the whole record through `row.original`.
 */
import { Button } from '@mantine/core'
import { BookOpen } from 'lucide-react'
import { formatTimestamp, toTime } from '../../common/formats'
import type { LookUp } from '../../common/texts'
import { columnsOf, RowTools, useRowTabIndex } from '../../library'
import type { ArxivPaper } from '../paper'
import css from './arxiv-page.module.css'
import { openAbstract, PaperActions, type PaperTools } from './paper-actions'
import { MAX_AUTHORS_CHARS, MAX_SUMMARY_CHARS, ShortText } from './short-text'

const { accessor, display, columns } = columnsOf<ArxivPaper>()

/**
 * The cells capture `t` and `tools`, so the columns have to be built again when either changes.
 */
export const paperColumns = (t: LookUp, tools: PaperTools) =>
  columns([
    accessor('title', {
      header: t('sivu427', '标题'),
      size: 300,
      minSize: 200,
      meta: { isName: true },
      cell: ({ row }) => <Title t={t} paper={row.original} />,
    }),
    display({
      id: 'authors',
      header: t('sivu847', '作者'),
      size: 180,
      minSize: 120,
      cell: ({ row }) => <ShortText text={row.original.authors.join(', ')} maxChars={MAX_AUTHORS_CHARS} />,
    }),
    accessor('summary', {
      header: t('sivu246', '摘要'),
      size: 220,
      minSize: 160,
      cell: ({ getValue }) => <ShortText text={getValue()} maxChars={MAX_SUMMARY_CHARS} />,
    }),
    accessor(({ updated }) => toTime(updated), {
      id: 'updated',
      header: t('sivu880', '更新日期'),
      size: 160,
      minSize: 160,
      // A time that isn't above 0 gives `false`, which React draws as nothing, so the cell stays
      // empty instead of showing a meaningless date.
      cell: ({ getValue }) =>
        getValue() > 0 && <span className={css.time}>{formatTimestamp(getValue())}</span>,
    }),
    accessor(({ categories }) => categories.join(', '), {
      id: 'categories',
      header: t('sivu881', '分类'),
      size: 130,
      minSize: 90,
      cell: ({ getValue }) => <ShortText text={getValue()} />,
    }),
    display({
      id: 'actions',
      header: t('sivu230', '操作'),
      size: 116,
      minSize: 100,
      cell: ({ row }) => <RowActions paper={row.original} tools={tools} />,
    }),
  ])

/**
 * The button depends on `absLink`, without which `openAbstract` would do nothing.
 */
const Title = ({ t, paper }: { t: LookUp; paper: ArxivPaper }) => (
  <div className={css.title}>
    <ShortText text={paper.title} />
    {paper.absLink && (
      <RowTools>
        <Button size="xs" leftSection={<BookOpen size={14} />} onClick={() => openAbstract(paper)}>
          {t('sivu226', '打开')}
        </Button>
      </RowTools>
    )}
  </div>
)

/**
 * A component of its own because `useRowTabIndex` is a hook and must run while a component renders
 * inside the row. The result reaches all the buttons of the row.
 */
const RowActions = (props: { paper: ArxivPaper; tools: PaperTools }) => (
  <PaperActions {...props} tabIndex={useRowTabIndex()} />
)
