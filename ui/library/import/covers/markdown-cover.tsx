import { HeadlessMantineProvider } from '@mantine/core'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { FRONT_MATTER } from '../../../rich-text'
import { addStyles, capture, onHiddenPage } from './page-picture'

/** One page never holds more text, and drawing a long text would block the window. */
const MAX_PAGE_CHARS = 4000

/** Covers are shown at a tenth of the page's size, at which normal letters would be illegible. */
const ZOOM = 2.5

/** Links look like other text, because they cannot be clicked on a cover. */
const STYLES = `
  body { line-height: 1.5 }
  pre { white-space: pre-wrap; overflow-wrap: anywhere }
  h1, h2, h3, h4, h5, h6 { line-height: 1.25; text-wrap: balance; overflow-wrap: anywhere }
  a { color: inherit; text-decoration: none; overflow-wrap: anywhere }`

/** The sealed frame loads no pictures, and would show the browser's icon for broken ones. */
const WITHOUT_PICTURES = { img: () => null }

/** Returns a PNG data URL of the first page. */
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
                source={firstPageOf(markdown.replace(FRONT_MATTER, ''))}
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

const DEFINITION = /^ {0,3}\[([^\]\n]+)\]:.*$/gm

/** The addresses of links often stand at the end of a file. Without them, "[text][label]" would not be read as a link. */
export function firstPageOf(markdown: string): string {
  const page = markdown.slice(0, MAX_PAGE_CHARS)
  const inPage = page.toLowerCase()
  const definitions = [...markdown.slice(MAX_PAGE_CHARS).matchAll(DEFINITION)]
    .filter(([, label = '']) => inPage.includes(`[${label.toLowerCase()}]`))
    .map(([line]) => line)
  return [...definitions, '', page].join('\n')
}

/** Returns the CSS of the window without its fonts, which the frame may not load. */
const windowStyles = (): string =>
  [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .filter((rule) => !(rule instanceof CSSFontFaceRule))
    .map((rule) => rule.cssText)
    .join('\n')
