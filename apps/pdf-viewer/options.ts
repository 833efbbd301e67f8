/** What the reader may set before the application starts. Other names are accepted and mean nothing here. */
export class ViewerOptions {
  readonly #values: Record<string, unknown> = {
    textLayerMode: 1,
    ignoreDestinationZoom: false,
    renderInteractiveForms: false,
    enableXfa: false,
    /** Those that the reader has exported, and shows by itself. */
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
