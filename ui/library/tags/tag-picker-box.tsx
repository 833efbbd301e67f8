import { useText } from '../../common/texts'
import { FloatingBox } from '../../kit'
import { TagPicker, type TagPickerProps } from './tag-picker'

interface TagPickerBoxProps extends Omit<TagPickerProps, 'style'> {
  top: number
  left: number
  onClose(): void
}

/** The tag picker in a floating box. Clicks in it keep the selection of tables. */
export function TagPickerBox({ top, left, onClose, ...picker }: TagPickerBoxProps) {
  const t = useText()
  return (
    <FloatingBox
      top={top}
      left={left}
      onClose={onClose}
      label={t('sivu227', '标签')}
      className="table-selected-popover"
    >
      <TagPicker {...picker} />
    </FloatingBox>
  )
}
