import type { ComponentProps, MouseEvent } from 'react'

/** Links open outside the application, except links to a footnote and back. */
export function MarkdownLink({ node: _, href = '', ...props }: ComponentProps<'a'> & { node?: unknown }) {
  if (href.startsWith('#')) return <a {...props} href={href} onClick={showTarget} />
  const isAddress = /^[a-z][a-z\d+.-]*:/i.test(href)
  // The name of a file beside the original text has no meaning here.
  if (!isAddress) return <span>{props.children}</span>
  return <a {...props} href={href} target="_blank" rel="noreferrer" />
}

/** Scrolls to the target, since the part of the address behind "#" is the application's own route. */
function showTarget(event: MouseEvent<HTMLAnchorElement>) {
  event.preventDefault()
  const { hash } = event.currentTarget
  const text = event.currentTarget.closest('.mantine-Typography-root')
  // The sanitiser adds a prefix to the ids in the text.
  text
    ?.querySelector(`[id$="${CSS.escape(decodeURIComponent(hash.slice(1)))}"]`)
    ?.scrollIntoView({ block: 'nearest' })
}
