/**
 * Types the synchronous download in `samples.mjs` for callers in TypeScript.
 */
export function downloadPapers(): void
