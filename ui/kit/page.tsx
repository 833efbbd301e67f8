import { type FunctionComponent, useEffect, useState } from 'react'
import { LoadingLines } from './loading'

/** A page whose code is loaded when it is first shown, or before. */
export class PageCode<Props extends object = object> {
  Component: FunctionComponent<Props> | undefined
  #loading: Promise<FunctionComponent<Props>> | undefined

  constructor(private readonly source: () => Promise<FunctionComponent<Props>>) {}

  load(): Promise<FunctionComponent<Props>> {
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
export function Page<Props extends object>({ code, ...props }: { code: PageCode<Props> } & Props) {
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
  return Component ? <Component {...(props as unknown as Props)} /> : <LoadingLines />
}
