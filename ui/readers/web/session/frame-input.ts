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

  constructor(private readonly frame: HTMLIFrameElement) {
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

  /** The script to run in each new document of the frame. */
  get script(): string {
    const isFocused = document.activeElement === this.frame // After a press in the document before.
    return `(${forwardKeys})(${JSON.stringify(this.#token)}); (${ignoreStrayDoubleClicks})(${isFocused})`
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
 * Drops clicks whose series has begun in the window, such as the second half of the double click that opened the page. Runs
 * in the outside page too, so it knows only the presses there. A press in the window takes the focus from the page. One on
 * a link leaves it there, so that quick clicks lead on from page to page.
 */
function ignoreStrayDoubleClicks(isFocused: boolean) {
  let isBegunHere = isFocused
  let isStray = false
  const drop = (event: MouseEvent) => {
    if (!isStray || event.detail < 2) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const press = (event: MouseEvent) => {
    if (event.detail === 1) isBegunHere = true
    isStray = !isBegunHere
    drop(event)
  }
  const leave = () => {
    isBegunHere = false
  }
  addEventListener('mousedown', press, true)
  addEventListener('click', drop, true)
  addEventListener('blur', leave)
}
