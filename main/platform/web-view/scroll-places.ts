// Remembers how far a site is scrolled. A step in our own history loads the address anew, so the browser doesn't return to
// the place where the user left the page.
import type { Session } from '../chromium/session'

/** In pixels, from the upper left corner of the page. */
export interface ScrollPlace {
  x: number
  y: number
}

const BINDING = 'sivuScrolled'

/** Calls `listener` with the places that `reportScrolling` reports. */
export function listenToScrolling(site: Session, listener: (place: ScrollPlace) => void) {
  site.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) listener(JSON.parse(payload))
  })
}

/**
 * Makes a new document report its place when the user has scrolled, and before any navigation. The place can't be read
 * later, since the browser runs no scripts in a document that is being left. `run` runs source text in the named world.
 */
export async function reportScrolling(
  site: Session,
  worldName: string,
  run: (source: string) => Promise<unknown>,
) {
  await run(`(${sendPlaces})('${BINDING}')`)
  // A binding is lost when a site gets a new process.
  await site.send('Runtime.addBinding', { name: BINDING, executionContextName: worldName })
}

export const restoringScript = (place: ScrollPlace) => `(${restoreScrollPlace})(${JSON.stringify(place)})`

// These functions run in the site, so they cannot use anything defined outside them.

function sendPlaces(binding: string) {
  const scope = globalThis as unknown as Record<string, ((payload: string) => void) | undefined>
  const report = () => scope[binding]?.(JSON.stringify({ x: scrollX, y: scrollY }))
  addEventListener('scrollend', report)
  navigation.addEventListener('navigate', report)
}

/** Repeats the scrolling while the page still grows, until the user moves it. */
function restoreScrollPlace({ x, y }: ScrollPlace) {
  const GROWING_MS = 5000
  const listening = new AbortController()
  const growth = new ResizeObserver(() => scrollTo({ left: x, top: y, behavior: 'instant' }))
  const stop = () => {
    growth.disconnect()
    listening.abort()
  }
  for (const element of [document.documentElement, document.body]) if (element) growth.observe(element)
  for (const type of ['wheel', 'pointerdown', 'keydown'])
    addEventListener(type, stop, { capture: true, passive: true, signal: listening.signal })
  setTimeout(stop, GROWING_MS)
}
