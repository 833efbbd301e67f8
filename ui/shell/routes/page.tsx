import { type ComponentType, use } from 'react'

/** A page whose code is loaded when it is first shown, or before. */
export class PageCode {
  Component: ComponentType | undefined
  #loading: Promise<void> | undefined

  constructor(private readonly source: () => Promise<ComponentType>) {}

  load(): Promise<void> {
    this.#loading ??= this.source().then(
      (component) => {
        this.Component = component
      },
      (error) => {
        this.#loading = undefined // the next visit tries again
        throw error
      },
    )
    return this.#loading
  }
}

/** Unlike React's own `lazy` this draws at once what is already loaded: the start loses no frame without a page. */
export function Page({ code }: { code: PageCode }) {
  if (!code.Component) use(code.load())
  return code.Component && <code.Component />
}
