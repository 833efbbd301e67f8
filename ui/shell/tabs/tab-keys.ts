import { createScopedKeydownHandler } from '@mantine/core'
import { type KeyboardEvent as ReactKeyboardEvent, useEffect } from 'react'
import { host } from '../../common/host'
import { type TabPage, tabsStore } from '../../navigation'
import { closeTabPage, moveTabPage, showTab } from './tab-pages'

/** Ctrl+Tab switches between the tabs, and Ctrl+W (Cmd+W) closes the active one, wherever the focus is. */
export function useTabKeys() {
  useEffect(() => {
    window.addEventListener('keydown', handleTabKeys)
    return () => window.removeEventListener('keydown', handleTabKeys)
  }, [])
}

function handleTabKeys(event: KeyboardEvent) {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event
  const isClose = key.toLowerCase() === 'w' && (host.isMac ? metaKey : ctrlKey) && !altKey && !shiftKey
  const isSwitch = key === 'Tab' && ctrlKey
  if (!isClose && !isSwitch) return
  event.preventDefault() // The browser would close the whole window.
  if (document.querySelector('[aria-modal="true"]')) return
  closeMenus()

  const { activeTab } = tabsStore
  if (isClose) {
    if (activeTab && !activeTab.isMenu) closeTabPage(activeTab.url)
    return
  }
  const next = neighbour(activeTab, shiftKey ? -1 : 1)
  if (next && next !== activeTab) showTab(next)
}

/** Closes open menus, which would otherwise cover the next page, by a simulated press outside them. */
function closeMenus() {
  document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
}

/** Keys on a focused tab: arrows move the focus to other tabs, with Ctrl+Shift they move the tab, and Delete closes it. */
export function handleKeysOnTab(event: ReactKeyboardEvent<HTMLButtonElement>, tab: TabPage) {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
  if (step && event.ctrlKey && event.shiftKey) {
    const other = neighbour(tab, step)
    if (other && !other.isMenu && !tab.isMenu) moveTabPage(tab.url, other.url)
  } else if (event.key === 'Delete' && !tab.isMenu) {
    const strip = event.currentTarget.closest('[role="tablist"]')
    closeTabPage(tab.url)
    requestAnimationFrame(() => strip?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus())
  } else {
    moveFocus(event)
  }
}

const moveFocus = createScopedKeydownHandler({
  parentSelector: '[role="tablist"]',
  siblingSelector: '[role="tab"]',
  orientation: 'horizontal',
  dir: 'ltr',
  activateOnFocus: false,
  loop: true,
})

/** Returns the tab `step` places further. After the last tab comes the first one. */
function neighbour(tab: TabPage | undefined, step: number): TabPage | undefined {
  const { tabPages } = tabsStore
  const at = tabPages.findIndex(({ url }) => url === tab?.url)
  return tabPages.at((at + step) % tabPages.length)
}
