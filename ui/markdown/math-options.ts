/** Options for the typesetter of formulas. */
export const mathRendererOptions = {
  strict: false,
  throwOnError: false, // A wrong formula shows its source, and the rest of the text is still drawn.
  errorColor: '#cc0000',
  macros: { '\\f': '#1f(#2)' },
}
