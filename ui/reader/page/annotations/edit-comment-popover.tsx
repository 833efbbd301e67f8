/*
 * Offers editing and deleting for one comment and leaves both actions to the callbacks of its
 * owner. Clicks on the button and in the dropdown are stopped, because React passes them up the
 * component tree to the card, even from a dropdown drawn elsewhere in the DOM. The focus isn't
 * returned to the button, as "Edit" opens a field that takes it.
 */
import { Menu } from '@mantine/core'
import { Ellipsis, Pencil, Trash2 } from 'lucide-react'
import { useText } from '../../../common/texts'
import { BarButton } from '../toolbar/bar-button'

interface EditCommentPopoverProps {
  editComment(): void
  deleteComment(): void
}

/** The menu of a comment that the user may edit. */
export function EditCommentPopover({ editComment, deleteComment }: EditCommentPopoverProps) {
  const t = useText()
  return (
    <Menu position="bottom-end" returnFocus={false}>
      <Menu.Target>
        <BarButton
          size="xs"
          className="annotation-popover"
          label={t('sivu161', '更多')}
          onClick={(event) => event.stopPropagation()}
        >
          <Ellipsis size={14} />
        </BarButton>
      </Menu.Target>
      <Menu.Dropdown className="annotation-popover" onClick={(event) => event.stopPropagation()}>
        <Menu.Item leftSection={<Pencil size={16} />} onClick={editComment}>
          {t('sivu797', '编辑')}
        </Menu.Item>
        <Menu.Item color="red" leftSection={<Trash2 size={16} />} onClick={deleteComment}>
          {t('sivu18', '删除')}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}
