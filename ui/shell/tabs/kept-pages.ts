// Pages that were visited stay mounted, so that they return at once and unchanged.
import { makeObservable, observableRef, runInAction } from 'mobx'
import type { ReactNode } from 'react'

interface KeptPage {
  /** Path and query. */
  address: string
  /** If false, the page is removed as soon as another one is shown. */
  cache: boolean
  element: ReactNode
  /** The number of the page's last showing, counted over all pages. */
  shown: number
}

/** Limits the memory for hidden pages. A page that was removed loads again when its tab is chosen. */
const MAX_PAGES = 18

export class KeptPages {
  /** In the order of their first showing. Moving a page within the DOM would reload its frames. */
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

  /** Unmounts the page but keeps its tab. */
  removeCache(address: string) {
    runInAction(() => {
      this.pages = this.pages.filter((page) => page.address !== address)
    })
  }
}

export const keptPages = new KeptPages()

function withoutOldest(pages: KeptPage[]): KeptPage[] {
  if (pages.length < MAX_PAGES) return pages
  const oldest = Math.min(...pages.map(({ shown }) => shown))
  return pages.filter(({ shown }) => shown !== oldest)
}
