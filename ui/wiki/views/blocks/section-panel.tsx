import { Table } from '@mantine/core'
import { FormulaText } from '../../../markdown'
import type { WikiPageSection } from '../../pages/sections'
import type { WikiSectionTable } from '../../pages/tables'
import css from './blocks.module.css'
import { PageText } from './page-text'

/** Shows one section of the page's own text. */
export function SectionPanel({ section }: { section: WikiPageSection }) {
  const { id, title, hasTable, bodyContent, preview } = section
  return (
    <section id={id} className={css.section}>
      <header>
        <h2>
          <FormulaText text={title} />
        </h2>
        {hasTable && <small>表格</small>}
        {/* A short text has no preview, which would only repeat it. */}
        {preview && preview !== bodyContent && (
          <p>
            <FormulaText text={preview} />
          </p>
        )}
      </header>
      <SectionContent section={section} />
    </section>
  )
}

export function SectionContent({ section }: { section: WikiPageSection }) {
  const { content, tables, bodyContent } = section
  if (!content) return <small>暂无内容。</small>
  const text = bodyContent || (tables.length ? '' : content)
  return (
    <div className={css.body} data-is-wide={tables.length > 0 || undefined}>
      {tables.map((table, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the tables of a text have no other identity
        <WikiTable key={index} table={table} />
      ))}
      {text && <PageText text={text} />}
    </div>
  )
}

/** Expects rows with as many cells as the head. */
export const WikiTable = ({ table: { headers, rows } }: { table: WikiSectionTable }) => (
  <div className={css.table}>
    <Table striped>
      <Table.Thead>
        <Table.Tr>
          {headers.map((header, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: columns have no other identity
            <Table.Th key={column}>{header ? <FormulaText text={header} /> : `列 ${column + 1}`}</Table.Th>
          ))}
        </Table.Tr>
      </Table.Thead>
      <Table.Tbody>
        {rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other identity
          <Table.Tr key={index}>
            {headers.map((_, column) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: cells have no other identity
              <Table.Td key={column}>
                <FormulaText text={row[column] || '—'} />
              </Table.Td>
            ))}
          </Table.Tr>
        ))}
      </Table.Tbody>
    </Table>
  </div>
)
