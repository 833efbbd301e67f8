import { cn } from '../../../common/class-names'
import type { WikiPageSection } from '../../pages/sections'
import css from './blocks.module.css'
import { NearList, NearPlace } from './near-list'
import { SectionPanel } from './section-panel'

const SECTION_HEIGHT = 160
/** A high window shows about this many sections. */
const FIRST_DRAWN = 8

interface SectionsProps {
  sections: readonly WikiPageSection[]
}

/** Shows the sections below each other. */
export const SectionList = ({ sections }: SectionsProps) =>
  sections.length > 0 && (
    <div>
      <NearList items={sections} keyOf={({ id }) => id} itemHeight={SECTION_HEIGHT}>
        {(section) => <SectionPanel section={section} />}
      </NearList>
    </div>
  )

/** Shows the sections in two columns if there is room. A section with a table takes both. */
export const SectionGrid = ({ sections }: SectionsProps) =>
  sections.length > 0 && (
    <div className={css.grid}>
      {sections.map((section, index) => (
        <NearPlace
          key={section.id}
          className={cn(section.hasTable && css.wide)}
          height={SECTION_HEIGHT}
          isNearNow={index < FIRST_DRAWN}
        >
          {() => <SectionPanel section={section} />}
        </NearPlace>
      ))}
    </div>
  )
