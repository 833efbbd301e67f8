/*
 * Shows a menu with an item that deletes a tag and one for each colour, and leaves the change
 * itself to the callbacks.
 */
import { Menu } from '@mantine/core'
import { Check, Ellipsis, Trash2 } from 'lucide-react'
import { useText } from '../../common/texts'
import type { Tag } from '../../common/types'
import { IconButton } from '../../kit'
import { TagColorKeys } from './tag-colors'
import css from './tag-picker.module.css'

interface TagMenuProps {
  tag: Tag
  /**
   * Gets the colour's value, such as '#e3e2e0'. The same value is compared with the tag's to place
   * the check mark, so a colour outside the list has none.
   */
  onColor(color: string): void
  /**
   * Called directly by the click, without a question first.
   */
  onDelete(): void
  /**
   * Called with true when the menu opens and false when it closes.
   */
  onOpenChange(isOpen: boolean): void
}

/** The menu that changes the colour of a tag or deletes it. */
export function TagMenu({ tag, onColor, onDelete, onOpenChange }: TagMenuProps) {
  // Two colours share a label, so the items are keyed by value.
  const t = useText()
  return (
    <Menu position="right-start" onChange={onOpenChange}>
      <Menu.Target>
        <IconButton size="sm" label={t('sivu161', '更多')}>
          <Ellipsis size={16} />
        </IconButton>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Item color="red" leftSection={<Trash2 size={16} />} onClick={onDelete}>
          {t('sivu18', '删除')}
        </Menu.Item>
        <Menu.Divider />
        <Menu.Label>{t('sivu843', '颜色')}</Menu.Label>
        {TagColorKeys.map(({ value, label }) => (
          <Menu.Item
            key={value}
            leftSection={<span className={css.swatch} style={{ background: value }} />}
            rightSection={tag.color === value && <Check size={16} />}
            onClick={() => onColor(value)}
          >
            {t(...label)}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}
