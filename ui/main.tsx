import './shell/start/first-script'
import { createRoot } from 'react-dom/client'
import { KitProvider } from './kit'
import { App } from './shell/start/app'
import { load } from './shell/start/start-up'
import { stores } from './stores'

load(stores).catch(() => {}) // the page will tell

createRoot(document.getElementById('root') as HTMLElement).render(
  <KitProvider>
    <App />
  </KitProvider>,
)
