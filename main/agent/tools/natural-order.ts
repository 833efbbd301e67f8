/** Sorts "page-2" before "page-10", whatever the letter case and accents. */
export const naturalOrder = (first: string, second: string): number =>
  first.localeCompare(second, undefined, { numeric: true, sensitivity: 'base' })
