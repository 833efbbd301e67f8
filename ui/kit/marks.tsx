import type { Classify } from '../common/types'

/** The application's logo, for the small sizes inside the window. */
export function PageMark({ size = 18 }: { size?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 18 18" aria-hidden="true" style={{ flex: 'none' }}>
      <path d="M0.500 11.500L1.400 6.500H17.500L16.600 11.500Z" fill="var(--marker-deep)" />
      <rect
        x="3.750"
        y="1.750"
        width="10.500"
        height="14.500"
        rx="1"
        fill="none"
        stroke="var(--ink)"
        strokeWidth="1.500"
      />
    </svg>
  )
}

/** The icon for a kind of document. Documents without a kind, such as wiki pages, get the icon for unknown ones. */
export function KindIcon({ kind = 'unknown', size = 16 }: { kind?: Classify; size?: number }) {
  return (
    <img
      src={`./${kind}.png`}
      width={size}
      height={size}
      alt=""
      draggable={false}
      style={{ flex: 'none', display: 'block' }}
    />
  )
}
