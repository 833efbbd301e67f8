import './shell/start/first-script'
import { createRoot } from 'react-dom/client'
import { KitProvider } from './kit'
import { App } from './shell/start/app'
import { startLink } from './shell/start/start-link'
import { listen, load } from './shell/start/start-up'
import { stores } from './stores'

// With everything there, the first frame needn't be drawn twice. Until then the page shows its mark. Not awaited: the code
// of the first page waits in its turn until this module has run.
listen(stores)
const ready = Promise.allSettled([load(stores), document.fonts.load('1em Inter')]) // the window tells what failed
// A linked document takes longer to draw than the frame around it, which therefore doesn't wait.
const start = startLink ? Promise.resolve() : ready
start.then(() =>
  createRoot(document.getElementById('root') as HTMLElement).render(
    <KitProvider>
      <App />
    </KitProvider>,
  ),
)
