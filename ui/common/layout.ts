// Sizes in pixels that several parts of the window reckon with.
export const TitleBarHeight = 40
export const SidebarWidth = 230
/** The AI side panel at first, and at its smallest. */
export const AISidebarWidth = 500
/** The thumbnail column of the PDF reader at first. */
export const ThumbnailsWidth = 230
