// Keeps the place at which a long text was left, in the window's local storage.
import { throttle } from 'es-toolkit'
import { z } from 'zod/mini'
import { countWhile } from '../../base/count-while'

interface ShownText {
  fileId: string
  /** The element that scrolls. */
  scroller: Element
  /** The paragraphs of the text, from top to bottom. */
  blocks: ArrayLike<Element>
}

/** A place by its paragraph, since the height of what is above it changes with the window and with a translation. */
const storedPlace = z.object({
  block: z.number(),
  /** How much of the block is above the upper edge, from 0 to 1. */
  share: z.number(),
})

const STORE_INTERVAL_MS = 100
const SETTLING_FRAMES = 5 // Blocks above the place get their real heights only after it is shown.

const keyOf = (fileId: string) => `reading-place-${fileId}`

/** Scrolls to the place where the text was left, and stores each later place. Returns a function that stops this. */
export function keepReadingPlace({ fileId, scroller, blocks }: ShownText): () => void {
  const { ownerDocument } = scroller
  const isWholePage = scroller === ownerDocument.scrollingElement
  const upperEdge = () => (isWholePage ? 0 : scroller.getBoundingClientRect().top)

  const store = throttle(() => {
    if (!scroller.clientHeight) return // The page is hidden.
    const edge = upperEdge()
    const boxOf = (index: number) => blocks[index]?.getBoundingClientRect()
    const block = countWhile(blocks.length, (index) => (boxOf(index)?.bottom ?? 0) <= edge)
    const { top = edge, height = 0 } = boxOf(block) ?? {}
    const share = height ? Math.max(0, (edge - top) / height) : 0
    localStorage.setItem(keyOf(fileId), JSON.stringify({ block, share }))
  }, STORE_INTERVAL_MS)

  const place = readPlace(fileId)
  const element = place && blocks[place.block]
  let framesLeft = element && place.block + place.share > 0 ? SETTLING_FRAMES : 0
  const jump = () => {
    if (!element || !framesLeft--) return
    const { top, height } = element.getBoundingClientRect()
    scroller.scrollTop += top + height * place.share - upperEdge()
    requestAnimationFrame(jump)
  }
  if (framesLeft) jump()

  const listening = new AbortController()
  const target = isWholePage ? ownerDocument : scroller
  target.addEventListener('scroll', store, { passive: true, signal: listening.signal })
  return () => {
    framesLeft = 0
    store.cancel()
    listening.abort()
  }
}

function readPlace(fileId: string) {
  try {
    return storedPlace.safeParse(JSON.parse(localStorage.getItem(keyOf(fileId)) ?? 'null')).data
  } catch (error) {
    console.warn('The place in a text is unreadable:', error)
    return undefined
  }
}
