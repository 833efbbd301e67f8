/** See `scripts/bundled-script.mjs`. */
declare module '*?bundled' {
  // An import whose path ends in `?bundled` yields a string.
  const source: string
  export default source
}
