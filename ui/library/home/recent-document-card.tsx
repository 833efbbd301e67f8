import { Tooltip } from '@mantine/core'
import { Star } from 'lucide-react'
import { memo, useState } from 'react'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { HoverActions, IconButton, KindIcon } from '../../kit'
import { DocumentCover, DocumentMenu, documentDate, favouriteText, useDocumentActions } from '../documents'
import { Card, CardName } from './card'
import type { CardForm } from './card-grid'
import css from './recent-document-card.module.css'

const RecentDocumentCard = memo(function RecentDocumentCard({ file }: { file: LibraryFileRecord }) {
  const t = useText()
  const { toggleFavourite } = useDocumentActions()
  const [isRenaming, setRenaming] = useState(false)
  const kind = file.classify === 'link' ? 'WEB' : file.classify.toUpperCase()
  return (
    <Card file={file} className={css.card}>
      <DocumentCover file={file} />
      <div className={css.text}>
        <CardName file={file} lines={2} isRenaming={isRenaming} onRenamed={() => setRenaming(false)} />
        <div className={css.facts}>
          <Tooltip label={kind}>
            <span>
              <KindIcon kind={file.classify} />
            </span>
          </Tooltip>
          {documentDate(file)}
        </div>
      </div>
      <HoverActions className={css.tools}>
        <IconButton size="sm" label={t(...favouriteText(file))} onClick={() => toggleFavourite(file)}>
          <Star size={16} className={file.isFavorate ? css.favourite : undefined} />
        </IconButton>
        <DocumentMenu file={file} onRename={() => setRenaming(true)} />
      </HoverActions>
    </Card>
  )
})

export const documentCards: CardForm = { Card: RecentDocumentCard, minWidth: 258, heightFor: () => 100 }
