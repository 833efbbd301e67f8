import { createContext, type ReactNode, useEffect, useState } from 'react'
import { host } from '../../common/host'

/** Data of the window's frame that pages need. */
export const LayoutContext = createContext({
  /** The address that serves the page of the PDF viewer. Empty until the host has answered. */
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
