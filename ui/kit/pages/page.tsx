import { type FunctionComponent, useCallback, useEffect, useState } from 'react'
import { CodedError } from '../../../base/errors/coded-error'
import { LoadFailure } from './load-failure'
import { LoadingLines } from './loading'

/** A page whose code is loaded when it is first shown, or earlier by `load`. */
export class PageCode<Props extends object = object> {
  Component: FunctionComponent<Props> | undefined
  #loading: Promise<FunctionComponent<Props>> | undefined

  constructor(
    private readonly source: () => Promise<FunctionComponent<Props>>,
    /** Resolves when what the page shows can come at once. Only a window that begins with the page waits for it. */
    readonly prepare: () => Promise<unknown> = async () => {},
  ) {}

  load(): Promise<FunctionComponent<Props>> {
    this.#loading ??= this.source().then(
      (component) => {
        this.Component = component
        return component
      },
      (error) => {
        this.#loading = undefined // The next call tries again.
        throw new CodedError('programPartMissing', {}, { cause: error })
      },
    )
    return this.#loading
  }
}

/**
 * Draws a page at once if its code is loaded, or else as soon as it arrives. React's own `lazy` would hold the page back for
 * 300 ms after a placeholder. A failure is shown in place of the page and leaves its surroundings alone.
 */
export function Page<Props extends object>({ code, ...props }: { code: PageCode<Props> } & Props) {
  const [Component, setComponent] = useState(() => code.Component)
  const [error, setError] = useState<Error>()
  const load = useCallback(
    () =>
      code.load().then((loaded) => {
        setComponent(() => loaded)
        setError(undefined)
      }),
    [code],
  )
  useEffect(() => {
    if (!Component) load().catch(setError)
  }, [Component, load])
  if (Component) return <Component {...(props as unknown as Props)} />
  // After an update of the program its files have other names, which the window knows only after it has been reloaded.
  return error ? (
    <LoadFailure error={error} onRetry={() => load().catch(() => location.reload())} />
  ) : (
    <LoadingLines />
  )
}
