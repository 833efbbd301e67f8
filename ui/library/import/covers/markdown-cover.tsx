import { HeadlessMantineProvider } from '@mantine/core'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { FRONT_MATTER } from '../../../rich-text'
import { addStyles, capture, onHiddenPage } from './page-picture'

/** More never stands on one page, and a long text would hold the window up. */
const PAGE_CHARACTERS = 4000

/** Covers are shown a tenth as large as the page, where letters of the usual size would be specks. */
const ZOOM = 2.5

/** Links look like other text, since nobody can press them on a cover. */
const STYLES = `
  body { line-height: 1.5 }
  h1, h2, h3, h4, h5, h6 { line-height: 1.25; text-wrap: balance; overflow-wrap: anywhere }
  a { color: inherit; text-decoration: none; overflow-wrap: anywhere }`

/** The frame loads no picture, and the sign of a broken one is no ornament. */
const WITHOUT_PICTURES = { img: () => null }

/** A PNG data URL of the first page. */
export function getMdCover(markdown: string): Promise<string> {
  // Paper is white in every theme.
  const paper = { background: 'white', color: 'black', colorScheme: 'light' }
  const page = { ...paper, padding: `${20 * ZOOM}px`, overflow: 'hidden' }
  return onHiddenPage(page, async (container) => {
    const { MarkdownRenderer } = await import('../../../markdown')
    container.ownerDocument.documentElement.dataset.mantineColorScheme = 'light'
    addStyles(container, windowStyles() + STYLES)
    const root = createRoot(container)
    try {
      flushSync(() =>
        root.render(
          <HeadlessMantineProvider>
            <div style={{ zoom: ZOOM }}>
              <MarkdownRenderer
                source={markdown.replace(FRONT_MATTER, '').slice(0, PAGE_CHARACTERS)}
                components={WITHOUT_PICTURES}
                sanitize
              />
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

/** Without the fonts, which the frame may not load. */
const windowStyles = (): string =>
  [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .filter((rule) => !(rule instanceof CSSFontFaceRule))
    .map((rule) => rule.cssText)
    .join('\n')
