/*
 * Places a tag picker at the position given by the reader and reports each new choice as a change
 * of one annotation.
 */
import { useState } from 'react'
import { useText } from '../../../common/texts'
import { FloatingBox } from '../../../kit'
import { TagPicker } from '../../../library'
import type { ReaderUICallbacks, TagsPopupParams } from '../../core/reader'

interface TagsPopupProps extends Pick<ReaderUICallbacks, 'onUpdateAnnotations'> {
  params: TagsPopupParams
  onClose(): void
}

const GAP_PX = 2

/** The tags of the annotation for which the popup was opened, even if another one is selected meanwhile. */
export function TagsPopup({ params, onUpdateAnnotations, onClose }: TagsPopupProps) {
  const t = useText()
  // The state takes only the first value, so later `params` move the box but don't change whose
  // tags are written. Another annotation needs a newly mounted popup.
  const [{ id, tags }] = useState(params.annotation)
  return (
    <FloatingBox
      top={params.y + GAP_PX}
      left={params.x}
      label={t('sivu227', '标签')}
      className="tags-popup"
      onClose={onClose}
    >
      <TagPicker
        initialTags={tags}
        onTagsChange={(chosen) => onUpdateAnnotations([{ id, tags: chosen, onlyTextOrComment: true }])}
      />
    </FloatingBox>
  )
}
