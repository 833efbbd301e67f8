interface Place {
  from: number
  last: number
  /** How many rows are in sight. */
  page: number
}

/** The row to which a key leads; undefined for other keys. */
export function stepTo(key: string, { from, last, page }: Place): number | undefined {
  const to = {
    ArrowDown: from + 1,
    ArrowUp: from - 1,
    PageDown: from + page,
    PageUp: from - page,
    Home: 0,
    End: last,
  }[key]
  return to === undefined ? undefined : Math.max(0, Math.min(to, last))
}
