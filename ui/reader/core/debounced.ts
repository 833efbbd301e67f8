/** Calls the function once no more calls have come for that long, with what came last. */
export function debounced<Args extends unknown[]>(call: (...args: Args) => void, delay: number) {
  let waiting: Args | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  const flush = () => {
    clearTimeout(timer)
    const args = waiting
    waiting = undefined
    if (args) call(...args)
  }
  const wait = (...args: Args) => {
    clearTimeout(timer)
    waiting = args
    timer = setTimeout(flush, delay)
  }
  return Object.assign(wait, { flush })
}
