import './shell/start/first-script'
import { createRoot } from 'react-dom/client'
import { KitProvider } from './kit'
import { App } from './shell/start/app'
import { listen, load } from './shell/start/start-up'
import { stores } from './stores'

// With everything there, the first frame needn't be drawn twice. Until then the page shows its mark. Not awaited: the code
// of the first page waits in its turn until this module has run.
listen(stores)
load(stores)
  .catch(() => {}) // the window will tell
  .then(() =>
    createRoot(document.getElementById('root') as HTMLElement).render(
      <KitProvider>
        <App />
      </KitProvider>,
    ),
  )
