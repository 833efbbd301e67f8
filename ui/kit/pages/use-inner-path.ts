import { useEffect } from 'react'

/** A step to an inner view of a page. */
export interface PathItem {
  label: string
  onClick?(): void
}

/** What a frame with a breadcrumb hands to its pages. */
export interface InnerViewProps {
  /** Reports the path to the inner view that is shown; an empty one at the start view. */
  onPathChange(path: PathItem[]): void
  /** The page returns to its start view whenever this number changes. */
  resetSignal: number
}

/** Adds the view to the breadcrumb above it, as long as the view is mounted. */
export function useInnerPath(
  label: string,
  onBack: () => void,
  onPathChange: InnerViewProps['onPathChange'] | undefined,
) {
  useEffect(() => {
    onPathChange?.([{ label, onClick: onBack }])
    return () => onPathChange?.([])
  }, [label, onBack, onPathChange])
}

/**
 * The `ref` of an inner view that takes the focus when it opens, since the element that had the focus is gone. The focus
 * also scrolls the page back to its top. The element needs a `tabIndex`.
 */
export const focusInnerView = (view: HTMLElement | null) => view?.focus()
