import { type ComponentType, useEffect, useState } from 'react'
import { LoadingLines } from '../../kit'

/** A page whose code is loaded when it is first shown, or before. */
export class PageCode {
  Component: ComponentType | undefined
  #loading: Promise<ComponentType> | undefined

  constructor(private readonly source: () => Promise<ComponentType>) {}

  load(): Promise<ComponentType> {
    this.#loading ??= this.source().then(
      (component) => {
        this.Component = component
        return component
      },
      (error) => {
        this.#loading = undefined // the next visit tries again
        throw error
      },
    )
    return this.#loading
  }
}

/**
 * Draws at once what is already loaded, and the rest as soon as it is there. React's own `lazy` does neither: after a
 * placeholder it holds the page back for 300 ms.
 */
export function Page({ code }: { code: PageCode }) {
  const [Component, setComponent] = useState(() => code.Component)
  useEffect(() => {
    if (Component) return
    code.load().then(
      (loaded) => setComponent(() => loaded),
      (error) =>
        setComponent(() => {
          throw error // for the boundary around the page
        }),
    )
  }, [Component, code])
  return Component ? <Component /> : <LoadingLines />
}
