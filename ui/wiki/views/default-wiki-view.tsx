import { BodyStack, PageIntro } from './blocks/layout'
import { SectionList } from './blocks/section-list'
import type { WikiPageViewProps } from './view-props'

/** The page's own text alone. */
export const DefaultWikiView = ({ intro, sections }: Pick<WikiPageViewProps, 'intro' | 'sections'>) => (
  <BodyStack>
    <PageIntro intro={intro} />
    <SectionList sections={sections} />
  </BodyStack>
)
