/*
 * Merges the overlays that a page already has with links matched in its text, which are appended
 * after them.
 */
import type { PageOverlay, PageReference } from '../../base/pdf/types'
import type { TextLinks } from './worker/text-links'

/** Returns the links of a page together with the references that were found in its text. */
export function withTextLinks(
  own: readonly (PageOverlay | undefined)[],
  { parts, texts, replaced }: TextLinks,
  references: readonly PageReference[],
  pageIndex: number,
): PageOverlay[] {
  // `replaced` holds indexes into `own`, counted with its gaps: of `[a, undefined, b]` and
  // `replaced` `[2]`, only `a` stays. `entries` are likewise indexes into `references`.
  return [
    ...own.flatMap((overlay, index) => (overlay && !replaced.includes(index) ? overlay : [])),
    ...parts.map(
      ({ rects, target }): PageOverlay => ({
        type: 'internal-link',
        source: 'matched',
        position: { pageIndex, rects },
        destinationPosition: target,
      }),
    ),
    ...texts.map(
      (text): PageOverlay => ({
        type: text.type,
        position: { pageIndex, rects: text.rects },
        references: text.entries.map((entry) => references[entry] as PageReference),
      }),
    ),
  ]
}
