// Forwards keys and presses in an outside page to the window, which they do not reach by themselves. Otherwise the
// browser would apply Ctrl+W to the whole window and F5 to the application's page, and open menus would stay open.
import { generatepid } from '../../../common/ids'

interface ForwardedKey {
  token: string
  init: KeyboardEventInit
}

export class FrameInput {
  /** Identifies our messages. A site can also post messages to the window, but does not know this token. */
  readonly #token = generatepid()
  readonly #listening = new AbortController()

  /** The script to run in each new document of the frame. */
  readonly script = `(${forwardKeys})(${JSON.stringify(this.#token)}); (${ignoreStrayDoubleClicks})()`

  constructor(frame: HTMLIFrameElement) {
    const { signal } = this.#listening
    const repeatKey = ({ data }: MessageEvent<ForwardedKey | undefined>) => {
      if (data?.token !== this.#token) return
      frame.dispatchEvent(new KeyboardEvent('keydown', { ...data.init, bubbles: true, cancelable: true }))
    }
    const repeatPress = () => {
      if (document.activeElement === frame)
        frame.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
    }
    window.addEventListener('message', repeatKey, { signal })
    window.addEventListener('blur', repeatPress, { signal })
  }

  dispose() {
    this.#listening.abort()
  }
}

/** Runs in the outside page, so it cannot use anything defined outside this function. */
function forwardKeys(token: string) {
  const isMac = navigator.platform.startsWith('Mac')
  addEventListener('keydown', (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event
    const isCommand = (isMac ? metaKey : ctrlKey) && !altKey && /^[dhjnorstuw=+_-]$/i.test(key)
    const isTaken = isCommand || (ctrlKey && key === 'Tab') || key === 'F1' || key === 'F5'
    if (!isTaken || !event.isTrusted || event.defaultPrevented) return
    event.preventDefault()
    parent.postMessage({ token, init: { key, ctrlKey, metaKey, shiftKey } } satisfies ForwardedKey, '*')
  })
}

/**
 * Drops clicks whose series has begun elsewhere, such as the second half of the double click that opened the page. Runs in
 * the outside page too, so it knows only the presses there.
 */
function ignoreStrayDoubleClicks() {
  const longestPauseMs = 1000
  let pressedAt = Number.NEGATIVE_INFINITY
  let isStray = false
  const drop = (event: MouseEvent) => {
    if (!isStray || event.detail < 2) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const press = (event: MouseEvent) => {
    isStray = event.detail > 1 && event.timeStamp - pressedAt > longestPauseMs
    if (!isStray) pressedAt = event.timeStamp
    drop(event)
  }
  addEventListener('mousedown', press, true)
  addEventListener('click', drop, true)
}
