import { X } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import { cn } from '../../common/class-names'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import type { TabPage } from '../../navigation'
import css from './page-tabs.module.css'
import { TabIcon } from './tab-icon'
import { handleKeysOnTab } from './tab-keys'
import { closeTabPage, showTab } from './tab-pages'
import { tabLabel } from './titles'

interface PageTabProps {
  tab: TabPage
  isActive: boolean
  isDragged: boolean
  /** Another tab is being dragged over this one. */
  isOver: boolean
}

/** A tab of the title bar. Documents can be closed and moved, the tab of the menu pages cannot. */
export const PageTab = memo(({ tab, isActive, isDragged, isOver }: PageTabProps) => {
  const t = useText()
  const { url, isMenu } = tab
  const title = isMenu || tab.title ? tabLabel(t, tab) : ''
  const close = (event: MouseEvent) => {
    event.stopPropagation()
    closeTabPage(url)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only a shortcut for the pointer; the button inside does the same
    <div
      className={cn(css.tab, 'handle-click')}
      role="presentation"
      draggable={!isMenu}
      data-url={isMenu ? undefined : url}
      data-active={isActive || undefined}
      data-dragged={isDragged || undefined}
      data-over={isOver || undefined}
      onMouseDown={(event) => event.button === 1 && event.preventDefault()} // A press of the wheel would start scrolling.
      onAuxClick={(event) => event.button === 1 && !isMenu && close(event)}
    >
      <button
        type="button"
        role="tab"
        className={css.title}
        title={title}
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        onClick={() => (isMenu || !isActive) && showTab(tab)}
        onKeyDown={(event) => handleKeysOnTab(event, tab)}
      >
        {!isMenu && <TabIcon tab={tab} />}
        <span>{title}</span>
      </button>
      {!isMenu && (
        <IconButton
          label={t('sivu2306', '关闭标签页')}
          className={css.close}
          size={24}
          tabIndex={-1}
          onClick={close}
        >
          <X size={14} />
        </IconButton>
      )}
    </div>
  )
})
