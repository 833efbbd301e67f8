import { Menu, type MenuProps, Portal } from '@mantine/core'
import type { ReactNode } from 'react'
import css from './point-menu.module.css'

interface PointMenuProps extends Pick<MenuProps, 'position' | 'offset'> {
  /** Pixels of the window. */
  x: number
  y: number
  className?: string
  onClose(): void
  children: ReactNode
}

/**
 * An open menu at a point of the window. A layer below it receives the presses that close it, because presses in the
 * frame with the pages would not reach the menu.
 */
export const PointMenu = ({ x, y, className, onClose, children, ...props }: PointMenuProps) => (
  <Portal>
    {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu closes by Escape too */}
    <div
      className={`popup-overlay ${css.layer}`}
      onMouseDown={onClose}
      onContextMenu={(event) => event.preventDefault()}
    />
    <Menu key={`${x} ${y}`} opened onClose={onClose} position="bottom-start" {...props}>
      <Menu.Target>
        <span className={css.point} style={{ left: x, top: y }} />
      </Menu.Target>
      <Menu.Dropdown className={className} onContextMenu={(event) => event.preventDefault()}>
        {children}
      </Menu.Dropdown>
    </Menu>
  </Portal>
)
