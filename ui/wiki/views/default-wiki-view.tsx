import { PageBody } from './blocks/layout'
import { SectionList } from './blocks/section-list'
import type { WikiPageViewProps } from './view-props'

/** Shows only the page's own text. */
export const DefaultWikiView = ({ intro, sections }: Pick<WikiPageViewProps, 'intro' | 'sections'>) => (
  <PageBody intro={intro}>
    <SectionList sections={sections} />
  </PageBody>
)
