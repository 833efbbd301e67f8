import { cn } from '../../../common/class-names'
import { FormulaText } from '../../../markdown'
import { splitLeadingList, type WikiPageSection } from '../../pages/sections'
import css from '../blocks/blocks.module.css'
import { NumberMark } from '../blocks/layout'
import { PageText } from '../blocks/page-text'
import { SectionContent } from '../blocks/section-panel'
import { FoldedText } from './folded-text'

const ANSWER_TITLE = '答案与解析'

/** Shows a section of a practice page's own text. Solutions stay folded until the learner opens them. */
export function PracticeSectionPanel({ section, index }: { section: WikiPageSection; index: number }) {
  const { id, title, content } = section
  return (
    <section id={id} className={cn(css.section, css.numbered)}>
      <NumberMark number={index + 1} />
      {title.includes(ANSWER_TITLE) && content ? (
        <FoldedText label={title} text={content} isOpenAtFirst={false} />
      ) : (
        <div>
          <header>
            <h2>
              <FormulaText text={title} />
            </h2>
          </header>
          <PracticeSectionContent section={section} />
        </div>
      )}
    </section>
  )
}

/** Shows the list of facts about the question before the question itself. */
function PracticeSectionContent({ section }: { section: WikiPageSection }) {
  const { list, rest } = splitLeadingList(section.bodyContent)
  if (!list || !rest) return <SectionContent section={section} />
  return (
    <div className={css.body}>
      <PageText text={list} />
      <PageText text={rest} />
    </div>
  )
}
