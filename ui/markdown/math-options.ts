/** For the typesetter of formulas. */
export const mathRendererOptions = {
  strict: false,
  throwOnError: false, // a wrong formula shows its source, and the rest of the text stays
  errorColor: '#cc0000',
  macros: { '\\f': '#1f(#2)' },
}
