/** Calls the function once no more calls have come for that long, with what came last. */
export function debounced<Args extends unknown[]>(call: (...args: Args) => void, delay: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = (...args: Args) => {
    clearTimeout(timer)
    timer = setTimeout(() => call(...args), delay)
  }
  return Object.assign(wait, { cancel: () => clearTimeout(timer) })
}
