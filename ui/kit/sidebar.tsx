import { Badge, NavLink, type NavLinkProps } from '@mantine/core'
import { PanelLeft } from 'lucide-react'
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cn } from '../common/class-names'
import { useText } from '../common/texts'
import { IconButton } from './icon-button'
import css from './sidebar.module.css'

interface SidebarFrameProps {
  id?: string
  isOpen: boolean
  onToggle(isOpen: boolean): void
  sidebar: ReactNode
  /** The main column. */
  children: ReactNode
}

/** A sidebar that slides out whole beside the main column; in a narrow window it lies over it. */
export function SidebarFrame({ id, isOpen, onToggle, sidebar, children }: SidebarFrameProps) {
  const t = useText()
  return (
    <div id={id} className={css.frame}>
      <div className={css.place} data-state={isOpen ? 'expanded' : 'collapsed'} inert={!isOpen}>
        {sidebar}
      </div>
      {/* A larger target for the pointer. Keyboard and screen readers use the button below. */}
      <div className={css.rail} onClick={() => onToggle(!isOpen)} aria-hidden />
      <IconButton
        label={isOpen ? t('sivu2303', '隐藏侧边栏') : t('sivu2302', '显示侧边栏')}
        className={css.toggle}
        onClick={() => onToggle(!isOpen)}
      >
        <PanelLeft size={16} />
      </IconButton>
      {isOpen && <div className={css.veil} onPointerDown={() => onToggle(false)} aria-hidden />}
      <div className={css.main}>{children}</div>
    </div>
  )
}

interface SidebarGroupProps {
  label: string
  /** Shown beside the label while the pointer or the focus is in the group. */
  action?: ReactNode
  children: ReactNode
}

export function SidebarGroup({ label, action, children }: SidebarGroupProps) {
  return (
    <section className={css.group} aria-label={label}>
      <div className={css.label}>
        <span>{label}</span>
        <HoverActions>{action}</HoverActions>
      </div>
      {children}
    </section>
  )
}

type SidebarRowProps = NavLinkProps &
  Omit<ComponentPropsWithRef<'button'>, keyof NavLinkProps> & {
    icon: ReactNode
    label: ReactNode
    /** A number or word at the end. */
    badge?: ReactNode
    /** Small buttons that appear while the pointer or the focus is on the row, and stay while their menu is open. */
    actions?: ReactNode
  }

/**
 * A row of the sidebar. It is a button, since a link would show its address at the foot of the window and could be
 * dragged.
 */
export function SidebarRow({ icon, badge, actions, className, ...props }: SidebarRowProps) {
  const row = (
    <NavLink
      component="button"
      leftSection={icon}
      rightSection={badge == null ? undefined : <Badge className={css.badge}>{badge}</Badge>}
      noWrap
      className={cn('handle-click', className)}
      aria-current={props.active ? 'page' : undefined}
      {...props}
    />
  )
  if (!actions) return row
  return (
    <div className={css.row}>
      {row}
      <HoverActions className={css.rowActions}>{actions}</HoverActions>
    </div>
  )
}

/** Small buttons that show while the pointer or the focus is within their parent, or while one of them has a menu open. */
export function HoverActions({ className, children }: { className?: string; children?: ReactNode }) {
  return children ? <span className={cn(css.actions, className)}>{children}</span> : null
}
