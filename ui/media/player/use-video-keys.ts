import { useWindowEvent } from '@mantine/hooks'
import { useRef } from 'react'
import { tabsStore } from '../../navigation'
import { isEditable } from '../../reader'
import type { Playback } from './playback'

const SKIP_SECONDS = 5

const withRoles = (...roles: string[]) => roles.map((role) => `[role="${role}"]`).join()

/** While one of these is open, its own keys take precedence. */
const POPUPS = withRoles('menu', 'listbox', 'dialog')
/**
 * These elements use the space bar only when they were focused by keyboard, since a clicked element keeps the focus.
 */
const SPACE_USERS = `button, summary, select, ${withRoles('button', 'option', 'menuitem', 'switch', 'tree')}`
const ARROW_USERS = `select, ${withRoles('slider', 'tablist', 'radiogroup', 'tree')}`

/** Plays, pauses and skips by keys pressed anywhere in the window, while this recording is shown. */
export function useVideoKeys(fileId: string, playback: Playback) {
  // The first key after a click makes the clicked element match ":focus-visible", so the state is read when the focus
  // changes.
  const isFocusFromKeyboard = useRef(false)
  useWindowEvent('focusin', ({ target }) => {
    isFocusFromKeyboard.current = target instanceof Element && target.matches(':focus-visible')
  })
  const onPointerDown = () => {
    isFocusFromKeyboard.current = false
  }
  useWindowEvent('pointerdown', onPointerDown, { capture: true })
  const onKeyDown = (event: KeyboardEvent) => {
    const { code, target } = event
    if (event.metaKey || event.ctrlKey || event.altKey || isEditable(target)) return
    if (tabsStore.activeTab?.fileId !== fileId || document.querySelector('[aria-modal="true"]')) return
    const isFor = (users: string) =>
      target instanceof Element &&
      Boolean(target.closest(POPUPS) || (isFocusFromKeyboard.current && target.closest(users)))
    if (code === 'Space' && !isFor(SPACE_USERS)) playback.togglePlayback()
    else if (code === 'ArrowLeft' && !isFor(ARROW_USERS)) playback.seekBy(-SKIP_SECONDS)
    else if (code === 'ArrowRight' && !isFor(ARROW_USERS)) playback.seekBy(SKIP_SECONDS)
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  // The capture phase comes before the clicked button or slider handles the key.
  useWindowEvent('keydown', onKeyDown, { capture: true })
}
