// Pages that were visited stay mounted, so that coming back to one is instant and finds it as it was left.
import { makeObservable, observableRef, runInAction } from 'mobx'
import type { ReactNode } from 'react'

interface KeptPage {
  /** Path and query. */
  address: string
  /** False: the page goes as soon as another one is shown. */
  cache: boolean
  element: ReactNode
  /** Grows with each showing. */
  shown: number
}

/** More would cost memory that nobody notices spending; the oldest one loads anew when its tab is chosen again. */
const MOST_PAGES = 18

export class KeptPages {
  /** In the order of their first showing: moving a page within the document would reload the frames in it. */
  pages: KeptPage[] = []
  activeAddress = ''
  #showings = 0

  constructor() {
    makeObservable(this, { pages: observableRef, activeAddress: observableRef })
  }

  get(address: string): KeptPage | undefined {
    return this.pages.find((page) => page.address === address)
  }

  show({ address, cache, element }: Omit<KeptPage, 'shown'>) {
    const page = { address, cache, element, shown: ++this.#showings }
    const others = this.pages.filter((other) => other.cache || other.address === address)
    runInAction(() => {
      this.activeAddress = address
      this.pages = this.get(address)
        ? others.map((other) => (other.address === address ? page : other))
        : [...withoutOldest(others), page]
    })
  }

  /** Unmounts the page; its tab is another matter. */
  removeCache(address: string) {
    runInAction(() => {
      this.pages = this.pages.filter((page) => page.address !== address)
    })
  }
}

export const keptPages = new KeptPages()

function withoutOldest(pages: KeptPage[]): KeptPage[] {
  if (pages.length < MOST_PAGES) return pages
  const oldest = Math.min(...pages.map(({ shown }) => shown))
  return pages.filter(({ shown }) => shown !== oldest)
}
