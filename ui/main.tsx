import './shell/start/first-script'
import { createRoot } from 'react-dom/client'
import { KitProvider } from './kit'
import { App } from './shell/start/app'
import { startLink } from './shell/start/start-link'
import { listen, load } from './shell/start/start-up'
import { stores } from './stores'

// The window is drawn once everything is loaded, so that the first frame need not be drawn twice. Until then the page shows
// the start mark. `ready` is not awaited, since the code of the first page can't load until this module has run.
listen(stores)
const ready = Promise.allSettled([load(stores), document.fonts.load('1em Inter')]) // The window itself reports failures.
// A linked document takes longer to draw than the window around it, so the window is drawn first.
const start = startLink ? Promise.resolve() : ready
start.then(() =>
  createRoot(document.getElementById('root') as HTMLElement).render(
    <KitProvider>
      <App />
    </KitProvider>,
  ),
)
