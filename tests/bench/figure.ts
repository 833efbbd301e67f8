export interface Figure {
  what: string
  value: number
  unit: string
  limit?: number
  /** The reference: the same work with as little code as possible, in the same run. */
  bare: { what: string; value: number }
  /** The value may be at most this many times the bare one. */
  ratioLimit?: number
}

/** Prints the figure beside its targets. A missed target makes the process end with code 1. */
export function printFigure({ what, value, unit, limit, bare, ratioLimit }: Figure) {
  const show = (number: number) => `${Number(number.toPrecision(3))} ${unit}`
  const isReached =
    value <= (limit ?? Number.POSITIVE_INFINITY) && (!ratioLimit || value <= bare.value * ratioLimit)
  const target = `at most ${[limit !== undefined && show(limit), ratioLimit && `${ratioLimit} ×`].filter(Boolean).join(' and ')}`
  if (!isReached) process.exitCode = 1
  const comparison = bare.value > 0 ? `${(value / bare.value).toFixed(1)} × ` : 'beside '
  const columns = [
    what.padEnd(37),
    show(value).padEnd(11),
    `${comparison}${bare.what}, ${show(bare.value)}`.padEnd(38),
  ]
  console.log(...columns, `${target}: ${isReached ? 'reached' : 'MISSED'}`)
}

export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}

/** Returns the milliseconds that the work takes. */
export async function timed(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now()
  await work()
  return performance.now() - started
}

/** A time that may be `ratioLimit` times the bare one. */
export const ratio = (
  what: string,
  value: number,
  ratioLimit: number,
  bareWhat: string,
  bare: number,
): Figure => ({
  what,
  value,
  unit: 'ms',
  ratioLimit,
  bare: { what: bareWhat, value: bare },
})
