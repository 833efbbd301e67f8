/**
 * Returns how many of the indexes below `length` pass a test that holds up to some index and not after it. Uses
 * bisection.
 */
export function countWhile(length: number, test: (index: number) => boolean): number {
  let [low, high] = [0, length]
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (test(middle)) low = middle + 1
    else high = middle
  }
  return low
}
