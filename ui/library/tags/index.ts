export { TagChip, TagLabel } from './tag-chip'
export { TagColorKeys } from './tag-colors'
export { TagPicker } from './tag-picker'
export { TagPickerBox } from './tag-picker-box'
