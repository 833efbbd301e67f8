/*
 * Puts the messages into one area that can take the focus, so that keys and a context menu act on
 * all of them together. A right click stores the pointer position and the selected text in a
 * single state value. While that value is set, the menu is open at that point, and clearing it
 * closes the menu. The keyboard and the menu share the same function for selecting everything.
 */
import { Menu } from '@mantine/core'
import { Copy, Plus, TextSelect } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, type ReactNode, useRef, useState } from 'react'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import { toast } from '../../kit'
import css from './messages.module.css'

interface SelectableTextProps {
  onNewChat(): void
  children: ReactNode
}

/** Lets the user select and copy the messages like one text, by keyboard and with a context menu. */
export function SelectableText({ onNewChat, children }: SelectableTextProps) {
  const t = useText()
  const area = useRef<HTMLDivElement>(null)
  // Undefined means that the menu is closed. The selected text is a snapshot from the right click:
  // with “two” selected, the menu shows a count of 3, whatever happens to the selection later. The
  // position is also the key of the menu, so a right click elsewhere mounts a new menu at the new
  // point.
  const [opened, setOpened] = useState<{ left: number; top: number; selected: string }>()
  const close = () => setOpened(undefined)
  const open = (event: MouseEvent) => {
    // Otherwise the browser could open its own context menu as well.
    event.preventDefault()
    setOpened({ left: event.clientX, top: event.clientY, selected: `${getSelection() ?? ''}` })
  }
  // Selects only what is inside the area, so the rest of the window stays out of the selection.
  const selectAll = () => area.current && getSelection()?.selectAllChildren(area.current)
  const press = (event: KeyboardEvent) => {
    // A key pressed inside a focused button or field of a message bubbles up to this handler too.
    // It is ignored here, so that the focused element keeps its usual behaviour.
    const isInArea = event.target === event.currentTarget
    // With Caps Lock on, the key arrives as “A”, hence the lower case. Ctrl and ⌘ are both
    // accepted on every system, and only the labels in the menu depend on the platform.
    if (!isInArea || event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault() // the window would select its menus too
    selectAll()
  }
  const key = host.isMac ? '⌘' : 'Ctrl+'
  const selected = opened?.selected ?? ''
  return (
    <>
      {/* biome-ignore-start lint/a11y: keys that scroll and select need a place for the focus */}
      <div
        ref={area}
        className={css.column}
        tabIndex={0}
        onContextMenu={open}
        onKeyDown={press}
        onCopy={() => getSelection()?.isCollapsed === false && toast.success(t('sivu3', '复制成功'))}
      >
        {children}
      </div>
      {/* biome-ignore-end lint/a11y: see above */}
      <Menu
        key={`${opened?.left} ${opened?.top}`}
        position="bottom-start"
        opened={Boolean(opened)}
        onClose={close}
      >
        <Menu.Target>
          <span className={css.point} style={{ left: opened?.left, top: opened?.top }} />
        </Menu.Target>
        <Menu.Dropdown>
          <Menu.Item
            leftSection={<Copy size={16} />}
            rightSection={<small>{key}C</small>}
            disabled={!selected}
            // The keys do the same, so that both copy the sources of formulas.
            onClick={() => document.execCommand('copy')}
          >
            {t('sivu20', '复制')}
            {selected && <small> {t('sivu21', '{{count}}个字符', { count: selected.length })}</small>}
          </Menu.Item>
          <Menu.Item
            leftSection={<TextSelect size={16} />}
            rightSection={<small>{key}A</small>}
            onClick={selectAll}
          >
            {t('sivu22', '全选')}
          </Menu.Item>
          <Menu.Divider />
          <Menu.Item leftSection={<Plus size={16} />} onClick={onNewChat}>
            {t('sivu23', '新建对话')}
          </Menu.Item>
        </Menu.Dropdown>
      </Menu>
    </>
  )
}
