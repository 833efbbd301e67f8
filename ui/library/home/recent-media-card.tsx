/*
 * Draws a video or audio file as a card with a cover, a name and a line of facts. The menu starts
 * the renaming and `CardName` ends it, through state that the card holds. The exported form gives
 * the grid the component and a height that follows from the width.
 */
import { Play, Star } from 'lucide-react'
import { memo, useState } from 'react'
import { formatFileSize, secondsToHMS } from '../../common/formats'
import { DocumentMenu, documentDate, MediaCover } from '../documents'
import { CardFrame, CardName } from './card'
import type { CardForm, CardProps } from './card-grid'
import css from './recent-media-card.module.css'

const RecentMediaCard = memo(function RecentMediaCard(card: CardProps) {
  const { file } = card
  const [isRenaming, setRenaming] = useState(false)
  // A duration or size that is missing or 0 isn't shown. `Boolean` is needed for that, since React
  // would print a bare 0.
  const { videoInfo, size, isFavorate } = file
  return (
    <CardFrame
      {...card}
      className={css.card}
      tools={<DocumentMenu file={file} onRename={() => setRenaming(true)} />}
    >
      <div className={css.cover}>
        <MediaCover file={file} />
        <div className={css.veil}>
          <i>
            <Play size={20} fill="currentColor" />
          </i>
        </div>
        {Boolean(videoInfo?.duration) && (
          <span className={css.duration}>{secondsToHMS(videoInfo?.duration ?? 0)}</span>
        )}
        {isFavorate && <Star className={css.star} size={18} />}
      </div>
      <CardName {...card} lines={1} isRenaming={isRenaming} onRenamed={() => setRenaming(false)} />
      <div className={css.facts}>
        <span>{documentDate(file)}</span>
        {Boolean(size) && <span>{formatFileSize(size)}</span>}
      </div>
    </CardFrame>
  )
})

/** The height of the name and the line below it. */
const TEXT_HEIGHT_PX = 54

export const mediaCards: CardForm = {
  Card: RecentMediaCard,
  minWidth: 220,
  // The cover has the shape 16:9, and the text below keeps its height: a width of 220 gives 124 +
  // 54 = 178.
  heightFor: (width) => Math.round((width * 9) / 16) + TEXT_HEIGHT_PX,
}
