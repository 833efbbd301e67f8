/*
 * Draws the two controls that go with each paper, in the table as well as on the cards: one to
 * download, cancel or repeat, and the star. The state comes from the shelf during rendering, so
 * the observer redraws a ring as progress is reported. Clicks go straight back to the shelf,
 * except that a new download is first handed to `pickFolder` together with the clicked button.
 */
import { RingProgress } from '@mantine/core'
import { CircleCheck, CircleX, Download, Star } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import { cn } from '../../common/class-names'
import { openOutsideLink } from '../../common/outside-links'
import { useText } from '../../common/texts'
import type { ArxivPaper } from '../paper'
import type { PaperShelf } from '../shelf'
import css from './arxiv-page.module.css'

export interface PaperTools {
  shelf: PaperShelf
  pickFolder(paper: ArxivPaper, anchor: Element): void
}

/**
 * Only a leading `http:` is replaced, so a secure link passes unchanged. A paper with an empty
 * link opens nothing.
 */
export function openAbstract({ absLink }: ArxivPaper) {
  if (absLink) openOutsideLink(absLink.replace(/^http:/, 'https:'))
}

/**
 * There is no sign for `downloading`: that status takes the ring's branch, which leaves just these
 * three for the lookup.
 */
const downloadSigns = {
  pending: <Download size={16} />,
  downloaded: <CircleCheck size={16} color="var(--success)" />,
  failed: <CircleX size={16} color="var(--danger)" />,
}

interface PaperActionsProps {
  paper: ArxivPaper
  tools: PaperTools
  /**
   * Left out on the cards, where the buttons keep their normal place in the tab order.
   */
  tabIndex?: number
}

/** The download control and the star. */
export const PaperActions = observer(function PaperActions({ paper, tools, tabIndex }: PaperActionsProps) {
  const t = useText()
  const { shelf, pickFolder } = tools
  const { downloadStatus, progress } = shelf.downloadState(paper)
  // The star acts on `detail` 0 (a key press) and 1 (a single click), while the second click of a
  // double click arrives with 2 and is dropped.
  return (
    <div className={css.actions}>
      {downloadStatus === 'downloading' ? (
        <PaperButton
          tabIndex={tabIndex}
          label={t('sivu757', '取消下载')}
          onClick={() => shelf.cancelDownload(paper)}
        >
          <RingProgress
            size={36}
            thickness={2}
            rootColor="var(--fill-strong)"
            sections={[{ value: progress, color: 'var(--ink)' }]}
            label={<div className={css.percent}>{progress}%</div>}
          />
        </PaperButton>
      ) : (
        <PaperButton
          tabIndex={tabIndex}
          className="table-selected-popover"
          label={downloadStatus === 'pending' ? t('sivu897', '下载') : t('sivu887', '重新下载')}
          onClick={({ currentTarget }) => pickFolder(paper, currentTarget)}
        >
          {downloadSigns[downloadStatus]}
        </PaperButton>
      )}
      <PaperButton
        tabIndex={tabIndex}
        label={paper.isFavorate ? t('sivu128', '取消收藏') : t('sivu129', '添加收藏')}
        // Among the favourites, the second half of a double click would hit the paper that moves up.
        onClick={({ detail }) => detail < 2 && shelf.toggleFavourite(paper)}
      >
        <Star size={16} {...(paper.isFavorate && { fill: 'var(--ink)', color: 'var(--ink)' })} />
      </PaperButton>
    </div>
  )
})

/**
 * A plain button with a title: every paper has two, and the kit's buttons with tooltips would take longer to draw than
 * the rest of the list.
 */
const PaperButton = ({ label, className, ...props }: ComponentProps<'button'> & { label: string }) => (
  <button
    type="button"
    aria-label={label}
    title={label}
    className={cn('mantine-focus-auto', css.button, className)}
    {...props}
  />
)
