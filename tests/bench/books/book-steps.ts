// The steps of a reader of books, as functions that run in the window of either program. Only the source of the called
// function is sent there, so it can use nothing from this file.
import type { Book, Rendition } from '@likecoin/epub-ts'

export interface Size {
  width: number
  height: number
}

declare const ePub: (url: string) => Book
declare let bare: { book: Book; rendition: Rendition } | undefined

/** Returns the milliseconds from the click on a book of the library until its text is shown, and the size of the page. */
export async function openOurs(name: string): Promise<Size & { ms: number }> {
  const clicked = performance.now()
  const cards = [...document.querySelectorAll('article')]
  cards.find(({ textContent }) => textContent.includes(name))?.click()
  for (;;) {
    await new Promise(requestAnimationFrame)
    const frame = document.querySelector('.epub-container iframe')
    if (!frame?.checkVisibility({ visibilityProperty: true })) continue
    const { clientWidth: width, clientHeight: height } = frame.closest('.epub-container') as Element
    return { ms: performance.now() - clicked, width, height }
  }
}

export async function closeOurs() {
  document.querySelector<HTMLElement>('[aria-label="Close tab"]')?.click()
  while (document.querySelector('.epub-container')) await new Promise(requestAnimationFrame)
}

export async function openBare(name: string, size: Size): Promise<number> {
  if ('bare' in window) bare?.book.destroy()
  const started = performance.now()
  const book = ePub(`/books/${name}.epub`)
  const rendition = book.renderTo('stage', size)
  Object.assign(window, { bare: { book, rendition } })
  await rendition.display()
  await new Promise(requestAnimationFrame)
  return performance.now() - started
}

/** Shows the stored translation, and waits until it is in the chapter. Returns the number of drawn marks. */
export async function showBilingual() {
  const press = async (name: RegExp) => {
    for (;;) {
      const buttons = [...document.querySelectorAll('button')]
      const button = buttons.find(({ ariaLabel, textContent }) => name.test(ariaLabel ?? textContent))
      if (button) return button.click()
      await new Promise(requestAnimationFrame)
    }
  }
  for (const name of [/^Translate$/, /^Translation History/, /^Bilingual$/]) await press(name)
  const frame = document.querySelector<HTMLIFrameElement>('.epub-container iframe')
  while (!frame?.contentDocument?.querySelector('.translated-item')) await new Promise(requestAnimationFrame)
  return document.querySelectorAll('[data-cfi-range]').length
}

/** Returns the time of each turn up to the frame after it, and the longest time for which the window was blocked. */
export async function turnPages(count: number) {
  const pages = document.querySelector('.epub-container') as Element
  await new Promise((resolve) => requestIdleCallback(resolve))
  let [longestBlock, lastTick] = [0, performance.now()]
  const timer = setInterval(() => {
    longestBlock = Math.max(longestBlock, performance.now() - lastTick)
    lastTick = performance.now()
  }, 1)
  const times: number[] = []
  for (let turn = 0; turn < count; turn++) {
    const scrolled = new Promise((resolve) => pages.addEventListener('scroll', resolve, { once: true }))
    const started = performance.now()
    if ('bare' in window) void bare?.rendition.next()
    else document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }))
    await scrolled // The event comes at the start of the frame after the one that shows the turn.
    times.push(performance.now() - started)
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  clearInterval(timer)
  return { times, longestBlock }
}
