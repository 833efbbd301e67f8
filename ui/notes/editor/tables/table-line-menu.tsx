/*
 * Offers inserting and deleting for the table line whose handle was pressed. The shared
 * `TableMenu` says which kind of line it is and where the handle was, and the menu exists only
 * while that is set. The actions receive no index: they work on the cells that the handle selected
 * beforehand, so that selection must last until an item is clicked.
 */
import { Menu } from '@mantine/core'
import type { Editor } from '@tiptap/core'
import {
  BetweenHorizontalEnd,
  BetweenHorizontalStart,
  BetweenVerticalEnd,
  BetweenVerticalStart,
  type LucideIcon,
  Trash2,
} from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type TextPair, useText } from '../../../common/texts'
import type { TableMenu } from './table-grips'

interface Action {
  icon: LucideIcon
  text: TextPair
  run(editor: Editor): boolean
  isDestructive?: boolean
}

/**
 * The keys match the `line` of the opened handle, which picks the list to show.
 */
const actions: Record<'row' | 'column', Action[]> = {
  row: [
    {
      icon: BetweenHorizontalEnd,
      text: ['sivu302', '在上方插入行'],
      run: ({ commands }) => commands.addRowBefore(),
    },
    {
      icon: BetweenHorizontalStart,
      text: ['sivu303', '在下方插入行'],
      run: ({ commands }) => commands.addRowAfter(),
    },
    {
      icon: Trash2,
      text: ['sivu304', '删除行'],
      run: ({ commands }) => commands.deleteRow(),
      isDestructive: true,
    },
  ],
  column: [
    {
      icon: BetweenVerticalEnd,
      text: ['sivu305', '在左侧插入列'],
      run: ({ commands }) => commands.addColumnBefore(),
    },
    {
      icon: BetweenVerticalStart,
      text: ['sivu306', '在右侧插入列'],
      run: ({ commands }) => commands.addColumnAfter(),
    },
    {
      icon: Trash2,
      text: ['sivu307', '删除列'],
      run: ({ commands }) => commands.deleteColumn(),
      isDestructive: true,
    },
  ],
}

/** The menu for the row or column whose handle was pressed. */
export const TableLineMenu = observer(({ editor, menu }: { editor: Editor; menu: TableMenu }) => {
  const t = useText()
  const { opened } = menu
  // Closing calls `menu.open()` without an argument, which clears `opened` and ends up here.
  if (!opened) return null
  // `place` was measured in the window when the handle was pressed, so the menu hangs on an
  // invisible element with a fixed position.
  const { line, place } = opened
  return (
    <Menu opened onClose={() => menu.open()} position="bottom-start" returnFocus={false}>
      <Menu.Target>
        <span style={{ position: 'fixed', top: place.bottom, left: place.left }} />
      </Menu.Target>
      <Menu.Dropdown>
        {actions[line].map(({ icon: Icon, text, run, isDestructive }) => (
          <Menu.Item
            key={text[0]}
            leftSection={<Icon size={16} />}
            color={isDestructive ? 'red' : undefined}
            onClick={() => {
              run(editor)
              // Read after the command, which may have shifted positions. A caret replaces the
              // selected cells, and the editor gets the focus that the menu doesn't return.
              editor.commands.focus(editor.state.selection.head)
            }}
          >
            {t(...text)}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
})
