// Imported by tests of components: what the kit asks of a browser and jsdom lacks.
import { cleanup, configure } from '@testing-library/react'
import { afterEach } from 'vitest'

configure({ asyncUtilTimeout: 10_000 }) // the machine may be busy; what is found ends the waiting

afterEach(cleanup) // what stays mounted may still run timers when its document is gone

window.matchMedia = (media) =>
  ({ media, matches: false, addEventListener() {}, removeEventListener() {} }) as unknown as MediaQueryList

globalThis.ResizeObserver = class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
/** Everything is in sight at once. */
globalThis.IntersectionObserver = class {
  constructor(private readonly hear: IntersectionObserverCallback) {}
  observe(target: Element) {
    this.hear([{ target, isIntersecting: true } as IntersectionObserverEntry], this as never)
  }
  unobserve() {}
  disconnect() {}
} as unknown as typeof IntersectionObserver

Element.prototype.scrollIntoView ??= () => {}
Element.prototype.scrollTo ??= () => {}
Element.prototype.setPointerCapture ??= () => {}
document.getAnimations ??= () => []

// Never idle: what only prepares for later would still be loading when the test has ended.
globalThis.requestIdleCallback = () => 0
globalThis.cancelIdleCallback = () => {}
