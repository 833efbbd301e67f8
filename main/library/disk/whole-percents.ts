/** Reports each percent once. A total of 0 is an unknown one, and counts as reached. */
export function wholePercents(report: (percent: number) => void) {
  let last = -1
  return (done: number, total: number) => {
    const percent = total ? Math.min(100, Math.floor((done * 100) / total)) : 100
    if (percent !== last) report(percent)
    last = percent
  }
}
