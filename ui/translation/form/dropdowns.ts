/** Panels lie in popovers, for which a click into a dropdown elsewhere in the page would be a click outside. */
export const insidePanel = { withinPortal: false, floatingStrategy: 'fixed' } as const
