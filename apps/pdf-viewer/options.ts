/** The options that the reader can set before the application starts. Unknown names are accepted and have no effect. */
export class ViewerOptions {
  readonly #values: Record<string, unknown> = {
    textLayerMode: 1,
    ignoreDestinationZoom: false,
    renderInteractiveForms: false,
    enableXfa: false,
    /** Whether to hide the annotations that the reader has exported, because it shows them itself. */
    hidesOwnAnnotations: false,
  }

  get(name: 'textLayerMode'): number
  get(name: 'ignoreDestinationZoom' | 'renderInteractiveForms' | 'enableXfa' | 'hidesOwnAnnotations'): boolean
  get(name: string): unknown {
    return this.#values[name]
  }

  set(name: string, value: unknown) {
    this.#values[name] = value
  }
}
