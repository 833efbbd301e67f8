// The smallest page that shows the two charts of a diagnosis report.
import '@mantine/core/styles.layer.css'
import { MantineProvider } from '@mantine/core'
import { createRoot } from 'react-dom/client'
import { Bars, Donut } from '../../../ui/wiki/views/charts/charts'

/**
 * Eight points with counts from 10 to 80, so that no bar or slice is empty.
 */
const counts = Array.from({ length: 8 }, (_, index) => ({ label: `Point ${index}`, count: 10 * index + 10 }))

createRoot(document.getElementById('root') as HTMLElement).render(
  <MantineProvider>
    <Bars bars={counts} unit="Mastery" isPercentage />
    <Donut slices={counts} size={112} />
  </MantineProvider>,
)

/**
 * Looks once per frame until shapes of both charts are in the document, then leaves the time in
 * `window.drawnAt`, which is not set before.
 */
const note = () => {
  if (document.querySelector('.recharts-bar-rectangle') && document.querySelector('.recharts-pie-sector'))
    Object.assign(window, { drawnAt: performance.now() })
  else requestAnimationFrame(note)
}
note()
