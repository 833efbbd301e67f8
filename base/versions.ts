/** Compares dotted numbers part by part, so 1.0.10 is newer than 1.0.9. A missing version counts as 0. */
export function isNewerVersion(version: string | undefined, than: string | undefined): boolean {
  const parts = partsOf(version)
  const others = partsOf(than)
  const length = Math.max(parts.length, others.length)
  for (let i = 0; i < length; i++) {
    const difference = (parts[i] ?? 0) - (others[i] ?? 0)
    if (difference !== 0) return difference > 0
  }
  return false
}

const partsOf = (version: string | undefined): number[] =>
  String(version || '0.0.0')
    .split('.')
    .map((part) => Number.parseInt(part, 10) || 0)
