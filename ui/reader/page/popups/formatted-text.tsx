/*
 * Turns the characters of a page into React text. `toRuns` first joins neighbours of equal look,
 * and FormattedText then wraps each run in its link, italic and bold elements, from the inside
 * out.
 */
import { Anchor } from '@mantine/core'
import type { ReactNode } from 'react'
import type { PageChar } from '../../../../base/pdf/types'
import { isSpaceAfter, toWritten } from '../../core/writing'

interface Run extends Pick<PageChar, 'bold' | 'italic' | 'url'> {
  text: string
}

/** Draws characters of a page as text, with the bold and italic type and the links that they have there. */
export function FormattedText({ chars, onOpenLink }: { chars: PageChar[]; onOpenLink(url: string): void }) {
  return toRuns(chars).map(({ text, bold, italic, url }, index) => {
    let run: ReactNode = text
    if (url) {
      run = (
        <Anchor
          href={url}
          onClick={(event) => {
            // The address goes to `onOpenLink` instead of being followed by the browser, and
            // elements around the link do not receive the click.
            event.preventDefault()
            event.stopPropagation()
            onOpenLink(url)
          }}
        >
          {run}
        </Anchor>
      )
    }
    if (italic) run = <em>{run}</em>
    if (bold) run = <strong>{run}</strong>
    // biome-ignore lint/suspicious/noArrayIndexKey: runs have no other identity
    return <span key={index}>{run}</span>
  })
}

export function toRuns(chars: PageChar[]): Run[] {
  const runs: Run[] = []
  // Ignorable characters go first, so that `next` below is the next character that is really
  // written.
  const written = chars.filter((char) => !char.ignorable)
  for (const [index, char] of written.entries()) {
    const { bold, italic, url, spaceAfter } = char
    const next = written[index + 1]
    // A space marked on the character is kept even at the end; one found by `isSpaceAfter` needs a
    // following character.
    const text = toWritten(char) + (spaceAfter || (next && isSpaceAfter(char, next)) ? ' ' : '')
    const run = runs.at(-1)
    if (run && run.bold === bold && run.italic === italic && run.url === url) run.text += text
    else runs.push({ text, bold, italic, url })
  }
  return runs
}
