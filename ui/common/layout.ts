// Sizes in pixels that several parts of the window use.

/** Part of the contract; nothing uses it so far. */
export const TitleBarHeight = 40
export const SidebarWidth = 230
/** Initial and smallest width of the AI side panel. */
export const AISidebarWidth = 500
/** Initial width of the thumbnail column in the PDF reader. Part of the contract; nothing uses it so far. */
export const ThumbnailsWidth = 230

/**
 * Ends running CSS transitions at once. For changes after which documents are fitted anew, which would otherwise happen
 * again at each step of a transition.
 */
export function finishSlides() {
  for (const animation of document.getAnimations()) if (animation instanceof CSSTransition) animation.finish()
}
