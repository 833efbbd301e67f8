/**
 * Properties for dropdowns inside a popover. A dropdown elsewhere in the page would count as outside the popover, and a
 * click into it would close the popover.
 */
export const insidePanel = { withinPortal: false, floatingStrategy: 'fixed' } as const

/**
 * Whether a dropdown in `root` is open. Escape must then close only the dropdown and not the panel around it. Call this in
 * the capture phase, before the dropdown has closed.
 */
export const hasOpenDropdown = (root: ParentNode) =>
  root.querySelector('[aria-haspopup][aria-expanded="true"], [data-expanded]') !== null
