/** Panels lie in popovers, for which a click into a dropdown elsewhere in the page would be a click outside. */
export const insidePanel = { withinPortal: false, floatingStrategy: 'fixed' } as const

/** Escape then closes the dropdown, not what is around it. Ask in the capture phase, before the dropdown has closed. */
export const hasOpenDropdown = (root: ParentNode) =>
  root.querySelector('[aria-haspopup][aria-expanded="true"], [data-expanded]') !== null
