// Sizes in pixels that several parts of the window reckon with.
export const TitleBarHeight = 40
export const SidebarWidth = 230
/** The AI side panel at first, and at its smallest. */
export const AISidebarWidth = 500
/** The thumbnail column of the PDF reader at first. */
export const ThumbnailsWidth = 230

/** For changes after which pages are fitted and drawn anew: at each step of a slide they would be again. */
export function finishSlides() {
  for (const animation of document.getAnimations()) if (animation instanceof CSSTransition) animation.finish()
}
