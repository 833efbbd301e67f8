import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { useText } from '../../common/texts'
import { tabsStore } from '../../navigation'
import { NewTabMenu } from './new-tab-menu'
import { PageTab } from './page-tab'
import css from './page-tabs.module.css'
import { useTabDrag } from './tab-drag'
import { useTabKeys } from './tab-keys'
import { closeTabPages, initTabPages } from './tab-pages'
import { useTabTitles } from './tab-titles'

/** The open tabs: first the one that all menu pages share, then the documents. Tabs that don't fit can be scrolled to. */
export const PageTabs = observer(() => {
  const t = useText()
  const { tabPages, lastActiveKey } = tabsStore
  const strip = useRef<HTMLDivElement>(null)
  const { dragged, over, stripProps } = useTabDrag()
  useTabKeys()
  useTabTitles()
  useBusEvent(customEvents.needChangeTab, (urls) => (urls ? closeTabPages(urls) : initTabPages()))

  // The observer runs once at the start and after every change of the available width, when the positions are known.
  // biome-ignore lint/correctness/useExhaustiveDependencies: must run when another tab is active or the tabs have moved
  useEffect(() => {
    const tabs = strip.current as HTMLElement
    const observer = new ResizeObserver(() => {
      const menuTab = tabs.firstElementChild as HTMLElement | null // The other tabs scroll below it.
      tabs.style.scrollPaddingLeft = `${menuTab?.offsetWidth ?? 0}px`
      tabs.querySelector('[data-active]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    })
    observer.observe(tabs)
    if (tabs.firstElementChild) observer.observe(tabs.firstElementChild) // Its width changes with the language.
    return () => observer.disconnect()
  }, [lastActiveKey, tabPages])

  return (
    <div className={css.strip}>
      <div
        ref={strip}
        className={css.tabs}
        role="tablist"
        aria-label={t('sivu2307', '打开的标签页')}
        {...stripProps}
        onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy({ left: deltaY })}
      >
        {tabPages.map((tab) => (
          <PageTab
            key={tab.isMenu ? 'menu' : tab.url}
            tab={tab}
            isActive={tab.url === lastActiveKey}
            isDragged={tab.url === dragged}
            isOver={tab.url === over}
          />
        ))}
      </div>
      <NewTabMenu />
    </div>
  )
})
