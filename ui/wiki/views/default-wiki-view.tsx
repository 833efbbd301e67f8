import { PageBody } from './blocks/layout'
import { SectionList } from './blocks/section-list'
import type { WikiPageViewProps } from './view-props'

/** The page's own text alone. */
export const DefaultWikiView = ({ intro, sections }: Pick<WikiPageViewProps, 'intro' | 'sections'>) => (
  <PageBody intro={intro}>
    <SectionList sections={sections} />
  </PageBody>
)
