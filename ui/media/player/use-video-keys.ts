import { useWindowEvent } from '@mantine/hooks'
import { useRef } from 'react'
import { tabsStore } from '../../navigation'
import { isEditable } from '../../reader'
import type { Playback } from './playback'

const SKIP_SECONDS = 5

const withRoles = (...roles: string[]) => roles.map((role) => `[role="${role}"]`).join()

/** While one is open, the keys choose in it. */
const POPUPS = withRoles('menu', 'listbox', 'dialog')
/** They use the key only when the focus has come there by keyboard: a click leaves it on what was clicked. */
const SPACE_USERS = `button, summary, select, ${withRoles('button', 'option', 'menuitem', 'switch', 'tree')}`
const ARROW_USERS = `select, ${withRoles('slider', 'tablist', 'radiogroup', 'tree')}`

/** Plays and skips by the keys of the whole window, for as long as this recording is the one that is shown. */
export function useVideoKeys(fileId: string, playback: Playback) {
  // The first key after a click makes the clicked element match ":focus-visible", so it is asked when the focus comes.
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
  // Before the clicked button or slider gets the key.
  useWindowEvent('keydown', onKeyDown, { capture: true })
}
