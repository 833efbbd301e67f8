/** Thrown for a kind of file that can't be imported, whatever it contains. */
export class RefusedFile extends Error {
  constructor(
    readonly title: string,
    reason: string,
  ) {
    super(reason)
  }
}
