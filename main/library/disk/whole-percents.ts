/** Returns a function that reports each whole percent once. A total of 0 means that it is unknown, and reports 100. */
export function wholePercents(report: (percent: number) => void) {
  let last = -1
  return (done: number, total: number) => {
    const percent = total ? Math.min(100, Math.floor((done * 100) / total)) : 100
    if (percent !== last) report(percent)
    last = percent
  }
}
