import type { PageOverlay, PageReference } from '../../ui/reader/core/types'
import { unpack } from './worker/packed'
import type { TextLinks } from './worker/text-links'

/** What the text refers to, as links that the document itself does not have. */
export function toOverlays({ parts, citations, entries }: TextLinks, pageIndex: number): PageOverlay[] {
  const references = entries.map(
    ({ text, position, characters }): PageReference => ({
      ...{ text, position },
      chars: unpack(characters, position.pageIndex),
    }),
  )
  return [
    ...parts.map(
      ({ rects, target }): PageOverlay => ({
        ...{ type: 'internal-link', source: 'matched' },
        ...{ position: { pageIndex, rects }, destinationPosition: target },
      }),
    ),
    ...citations.map(
      (citation): PageOverlay => ({
        ...{ type: 'citation', position: { pageIndex, rects: citation.rects } },
        references: citation.entries.map((entry) => references[entry] as PageReference),
      }),
    ),
  ]
}
