import { createContext, type ReactNode, useEffect, useState } from 'react'
import { host } from '../../common/host'

/** What the frame knows and pages need. */
export const LayoutContext = createContext({
  /** Where the page of the PDF viewer lies; empty until the host has answered. */
  staticServerUrl: '',
})

export function LayoutProvider({ children }: { children: ReactNode }) {
  const [layout, setLayout] = useState({ staticServerUrl: '' })
  useEffect(() => {
    host.app.startServer().then(
      (staticServerUrl) => setLayout({ staticServerUrl }),
      (error) => console.error('The page of the PDF viewer is not served:', error),
    )
  }, [])
  return <LayoutContext value={layout}>{children}</LayoutContext>
}
