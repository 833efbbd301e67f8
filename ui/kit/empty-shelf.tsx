/** A picture for the `EmptyState` of pages with documents: a shelf with the place of the first document marked. */
export function EmptyShelf({ width = 640 }: { width?: number }) {
  return (
    <svg
      width={width}
      height="152"
      viewBox={`${320 - width / 2} 0 ${width} 152`}
      fill="none"
      stroke="var(--line-strong)"
      strokeWidth="1.5"
      strokeLinejoin="round"
      aria-hidden="true"
      style={{ maxWidth: '100%' }}
    >
      <path d="M202.500 29.500h22v111h-22zM224.500 49.500h30v91h-30zM254.500 37.500h14v103h-14zM202.500 45.500h22M202.500 52.500h22M232.500 68.500h14" />
      <path d="M357.500 33.500h26v107h-26zM383.500 57.500h18v83h-18zM357.500 118.500h26M357.500 125.500h26" />
      <path d="M405.600 60.700l20.300-5.400 22.400 79.700-20.300 5.500z" />
      <path d="M288 30h60l-9 111h-60z" fill="var(--marker)" stroke="none" />
      <path d="M301.500 52.500h30M305.500 59.500h21" stroke="var(--on-marker)" />
      <path d="M0 141.500h640" stroke="var(--ink)" />
    </svg>
  )
}
