export const median = (numbers: readonly number[]): number =>
  numbers.toSorted((a, b) => a - b)[numbers.length >> 1] ?? 0

/** Returns the part of the items, from 0 to 1, for which the test holds. */
export function shareOf<T>(items: readonly T[], test: (item: T) => unknown): number {
  let count = 0
  for (const item of items) if (test(item)) count++
  return items.length ? count / items.length : 0
}

/** Returns the value that most items have. */
export function mostCommon<T, Value>(items: readonly T[], valueFor: (item: T) => Value): Value | undefined {
  const counts = new Map<Value, number>()
  let best: Value | undefined
  let bestCount = 0
  for (const item of items) {
    const value = valueFor(item)
    const count = (counts.get(value) ?? 0) + 1
    counts.set(value, count)
    if (count > bestCount) [best, bestCount] = [value, count]
  }
  return best
}

export const roundTo = (value: number, step: number) => Math.round(value / step) * step
