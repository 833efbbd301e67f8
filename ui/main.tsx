import { createRoot } from 'react-dom/client'
import { KitProvider } from './kit'
import { App } from './shell/start/app'

createRoot(document.getElementById('root') as HTMLElement).render(
  <KitProvider>
    <App />
  </KitProvider>,
)
