/** A file that can't be imported, whatever it holds. */
export class RefusedFile extends Error {
  constructor(
    readonly title: string,
    reason: string,
  ) {
    super(reason)
  }
}
