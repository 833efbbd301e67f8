interface Place {
  from: number
  last: number
  /** The number of visible rows. */
  page: number
}

/** Returns the index to which a key moves the focus, or undefined for other keys. */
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
