// The entry of the quick-translate window. The host sends the current colours to every window, so the theme follows.
import { createRoot } from 'react-dom/client'
import { KitProvider } from '../../kit'
import { QuickPage } from './quick-page'
import { QuickWindow } from './quick-window'

const quick = new QuickWindow()
await quick.start().catch((error) => console.error('The settings were not loaded:', error))

createRoot(document.getElementById('root') as HTMLElement).render(
  <KitProvider>
    <QuickPage quick={quick} />
  </KitProvider>,
)
