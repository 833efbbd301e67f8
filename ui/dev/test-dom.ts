// For tests of components: replaces the parts of a browser that the kit needs and jsdom lacks.
import { cleanup, configure } from '@testing-library/react'
import { afterEach } from 'vitest'

configure({ asyncUtilTimeout: 60_000 }) // The machine may be busy. Waiting ends as soon as the element is found.

afterEach(cleanup) // A component that stays mounted may run timers after its document is gone.

window.matchMedia = (media) =>
  ({ media, matches: false, addEventListener() {}, removeEventListener() {} }) as unknown as MediaQueryList

globalThis.ResizeObserver = class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
/** Reports every element as visible at once. */
globalThis.IntersectionObserver = class {
  constructor(private readonly callback: IntersectionObserverCallback) {}
  observe(target: Element) {
    this.callback([{ target, isIntersecting: true } as IntersectionObserverEntry], this as never)
  }
  unobserve() {}
  disconnect() {}
} as unknown as typeof IntersectionObserver

Element.prototype.scrollIntoView ??= () => {}
Element.prototype.scrollTo ??= () => {}
Element.prototype.setPointerCapture ??= () => {}
document.getAnimations ??= () => []

// The window never becomes idle here, since code that is preloaded would still be loading when the test has ended.
globalThis.requestIdleCallback = () => 0
globalThis.cancelIdleCallback = () => {}
