/*
 * Opens a floating menu of folders beside an element and reports the chosen one. `pickerPlace`
 * measures the element once and the caller keeps the result, so the menu doesn't follow later
 * scrolling.
 */
import { useText } from '../../common/texts'
import { FloatingBox } from '../../kit'
import { FolderBox, type FolderChoice } from '../../library'

const GAP_PX = 4
const LEFT_OF_CENTRE_PX = 90
const MIN_ROOM_BELOW_PX = 200
const MAX_HEIGHT_PX = 300

export interface PickerPlace {
  left: number
  top: number
  /** Set when the menu opens above its anchor: the distance from the window's lower edge. */
  bottom?: number
}

export function pickerPlace(anchor: Element): PickerPlace {
  const { left, width, top, bottom } = anchor.getBoundingClientRect()
  const below = { left: left + width / 2 - LEFT_OF_CENTRE_PX, top: bottom + GAP_PX }
  const hasRoom = below.top <= window.innerHeight - MIN_ROOM_BELOW_PX
  // In a window 800 high, a button from 650 to 670 puts `below.top` at 674, past the limit of 600.
  // The menu then gets `bottom` 800 - 650 + 4 = 154.
  return hasRoom ? below : { ...below, bottom: window.innerHeight - top + GAP_PX }
}

interface FolderPickerProps {
  place: PickerPlace
  onSelect(folder: FolderChoice): void
  onClose(): void
}

export function FolderPicker({ place, onSelect, onClose }: FolderPickerProps) {
  const t = useText()
  return (
    <FloatingBox
      {...place}
      label={t('sivu897', '下载')}
      className="table-selected-popover"
      style={{ maxHeight: MAX_HEIGHT_PX, overflowY: 'auto' }}
      onClose={onClose}
    >
      <FolderBox onSelectFolder={onSelect} />
    </FloatingBox>
  )
}
