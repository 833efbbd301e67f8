// @vitest-environment jsdom
import '../../dev/test-dom'
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { KitProvider } from '../../kit'
import { normalizeWiki } from '../record'
import { WikiPageRenderer } from './wiki-page-renderer'

/**
 * Each kind becomes one page, and its name also serves as the page's id and as the name of the
 * test case.
 */
const PAGE_KINDS = ['diagnosis_report', 'mistake_notebook', 'source_review', 'error_type_analysis']

/**
 * The evidence names both the source and the node, since the diagnosis report selects by node
 * alone while getPageEvidence accepts either link. The pages are split off because the renderer
 * takes one page beside the shared records.
 */
const { pages, ...records } = normalizeWiki({
  pages: PAGE_KINDS.map((pageKind) => ({
    pageId: pageKind,
    pageKind,
    title: '页面',
    content: '',
    sourceFileIds: ['f'],
    knowledgeNodeIds: ['n'],
  })),
  sources: [{ fileId: 'f', fileName: '试卷' }],
  knowledgeNodes: [{ nodeId: 'n', title: '函数' }],
  evidenceItems: [
    {
      evidenceId: 'e',
      sourceFileId: 'f',
      knowledgeNodeIds: ['n'],
      diagnosis: '把 **定义域** 写成了 `x > 0`。',
      isCorrect: false,
    },
  ],
})

/**
 * A stub that holds no answers and ignores typing.
 */
const answers = { textOf: () => '', type() {} }

test.each(pages)('the Markdown of evidence is drawn on a page of the kind $pageKind', (page) => {
  const { container } = render(
    <WikiPageRenderer page={page} {...records} answers={answers} practiceSubmitPending={false} />,
    {
      wrapper: ({ children }) => <KitProvider env="test">{children}</KitProvider>,
    },
  )
  // Unparsed Markdown would leave no such element, so the optional chain would yield undefined and
  // the test would fail.
  expect(container.querySelector('strong')?.textContent).toBe('定义域')
  expect(container.querySelector('code')?.textContent).toBe('x > 0')
})
