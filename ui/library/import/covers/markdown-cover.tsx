import { HeadlessMantineProvider } from '@mantine/core'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { capture, onHiddenPage } from './page-picture'

/** More never stands on one page, and a long text would hold the window up. */
const PAGE_CHARACTERS = 20_000

/** Covers are shown a tenth as large as the page, where letters of the usual size would be specks. */
const ZOOM = 2.5

/** A PNG data URL of the first page. */
export function getMdCover(markdown: string): Promise<string> {
  // Paper is white in every theme.
  const paper = { background: 'white', color: 'black', colorScheme: 'light' }
  const page = { ...paper, padding: `${20 * ZOOM}px`, overflow: 'hidden' }
  return onHiddenPage(page, async (container) => {
    const { MarkdownRenderer } = await import('../../../markdown')
    const root = createRoot(container)
    try {
      flushSync(() =>
        root.render(
          <HeadlessMantineProvider>
            <div style={{ zoom: ZOOM }}>
              <MarkdownRenderer source={markdown.slice(0, PAGE_CHARACTERS)} sanitize />
            </div>
          </HeadlessMantineProvider>,
        ),
      )
      return await capture(container)
    } finally {
      root.unmount()
    }
  })
}
