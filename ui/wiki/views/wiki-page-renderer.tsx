/*
 * Draws the frame around each wiki page and leaves the body to the view for the page's kind. The
 * page's Markdown is split once into an intro, sections and a usage section. The usage section
 * feeds the advice at the top, while the intro and sections join the other props on their way to
 * the view.
 */
import { memo, useMemo } from 'react'
import { FormulaText } from '../../markdown'
import { getDefaultUsageItems } from '../pages/labels'
import { parseWikiPageMarkdown } from '../pages/sections'
import { buildUsageItems } from '../pages/usage-items'
import { Heading } from './blocks/layout'
import { getWikiPageKindLabel, kindOf } from './codes'
import { renderWikiPageBody } from './registry'
import type { WikiPageViewProps } from './view-props'
import css from './wiki-page-renderer.module.css'

const MAX_TAGS = 5

/**
 * Callers don't pass `intro` and `sections`, since they are derived here from the page's content.
 */
interface WikiPageRendererProps extends Omit<WikiPageViewProps, 'intro' | 'sections'> {
  /** The page's kind and age. Without it only the kind is shown. */
  meta?: string
}

/** Shows one page of a wiki: its head, how to use it, and the view for its kind. */
export const WikiPageRenderer = memo(function WikiPageRenderer({ meta, ...props }: WikiPageRendererProps) {
  const { page } = props
  // Depends on the content alone, so the sections keep their identity when other props change,
  // such as the pending flag.
  const { intro, sections, usageSection } = useMemo(() => parseWikiPageMarkdown(page.content), [page.content])
  // When this list is empty, the advice falls back to defaults for the page's kind. The items
  // serve as React keys below.
  const usageItems = buildUsageItems(page.summary, usageSection)
  return (
    <article className={css.page}>
      <header>
        <small>{meta ?? getWikiPageKindLabel(page)}</small>
        {page.tags.slice(0, MAX_TAGS).map((tag) => (
          <span key={tag} className="sivu-tag" title={tag}>
            {tag}
          </span>
        ))}
        <h1>
          <FormulaText text={page.title || '未命名页面'} />
        </h1>
        {page.summary && (
          <p>
            <FormulaText text={page.summary} />
          </p>
        )}
      </header>
      <div className={css.body}>
        <section>
          <Heading>这页怎么用</Heading>
          <ul>
            {(usageItems.length ? usageItems : getDefaultUsageItems(kindOf(page))).map((item) => (
              <li key={item}>
                <FormulaText text={item} />
              </li>
            ))}
          </ul>
        </section>
        {renderWikiPageBody({ ...props, intro, sections })}
      </div>
    </article>
  )
})
