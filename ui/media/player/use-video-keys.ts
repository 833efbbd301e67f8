import { useWindowEvent } from '@mantine/hooks'
import { tabsStore } from '../../navigation'
import { isEditable } from '../../reader'
import type { Playback } from './playback'

const SKIP_SECONDS = 5

const withRoles = (...roles: string[]) => roles.map((role) => `[role="${role}"]`).join()

/** Where the focus is on one of these, the key is meant for it. */
const SPACE_USERS = `button, summary, select, ${withRoles('option', 'menuitem', 'switch', 'tree')}`
const ARROW_USERS = `select, ${withRoles('slider', 'tablist', 'menu', 'listbox', 'radiogroup', 'tree')}`

/** Plays and skips by the keys of the whole window, for as long as this recording is the one that is shown. */
export function useVideoKeys(fileId: string, playback: Playback) {
  useWindowEvent('keydown', (event) => {
    const { code, target } = event
    if (event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey || isEditable(target)) return
    if (tabsStore.activeTab?.fileId !== fileId || document.querySelector('[aria-modal="true"]')) return
    const isFor = (users: string) => target instanceof Element && target.closest(users)
    if (code === 'Space' && !isFor(SPACE_USERS)) playback.togglePlayback()
    else if (code === 'ArrowLeft' && !isFor(ARROW_USERS)) playback.seekBy(-SKIP_SECONDS)
    else if (code === 'ArrowRight' && !isFor(ARROW_USERS)) playback.seekBy(SKIP_SECONDS)
    else return
    event.preventDefault()
  })
}
