/*
 * Draws a document as a card with its cover, name and date, and with tools for the star and the
 * menu. Whether the name is being edited is state of the card: the menu turns it on, and
 * `CardName` reports when it is over. The panel passes the exported form on to the grid, which
 * gets the component together with its measures.
 */
import { Star } from 'lucide-react'
import { memo, useState } from 'react'
import { useText } from '../../common/texts'
import { IconButton, KindIcon } from '../../kit'
import { DocumentCover, DocumentMenu, documentDate, favouriteText, kindName } from '../documents'
import { CardFrame, CardName } from './card'
import type { CardForm, CardProps } from './card-grid'
import css from './recent-document-card.module.css'

/**
 * `memo` compares the props one by one, and this component doesn't observe the file itself.
 */
const RecentDocumentCard = memo(function RecentDocumentCard(card: CardProps) {
  const { file } = card
  const t = useText()
  const [isRenaming, setRenaming] = useState(false)
  return (
    <CardFrame {...card} className={css.card} tools={<Tools {...card} onRename={() => setRenaming(true)} />}>
      <DocumentCover file={file} />
      <div className={css.text}>
        <CardName {...card} lines={2} isRenaming={isRenaming} onRenamed={() => setRenaming(false)} />
        <div className={css.facts}>
          {/* Without a picture the cover itself shows the icon of the kind. */}
          {file.coverUrl && (
            <span title={kindName(t, file.classify)}>
              <KindIcon kind={file.classify} />
            </span>
          )}
          {documentDate(file)}
        </div>
      </div>
    </CardFrame>
  )
})

function Tools({ file, actions, onRename }: CardProps & { onRename(): void }) {
  const t = useText()
  return (
    <>
      <IconButton size="sm" label={t(...favouriteText(file))} onClick={() => actions.toggleFavourite(file)}>
        <Star size={16} className={file.isFavorate ? css.favourite : undefined} />
      </IconButton>
      <DocumentMenu file={file} onRename={onRename} />
    </>
  )
}

/**
 * The height is the same for any width, because the cover doesn't grow with the card.
 */
export const documentCards: CardForm = { Card: RecentDocumentCard, minWidth: 258, heightFor: () => 100 }
