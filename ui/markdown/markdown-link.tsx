import type { ComponentProps, MouseEvent } from 'react'

/** Opens outside the application, except to a footnote and back. */
export function MarkdownLink({ node: _, href = '', ...props }: ComponentProps<'a'> & { node?: unknown }) {
  if (href.startsWith('#')) return <a {...props} href={href} onClick={showTarget} />
  const isAddress = /^[a-z][a-z\d+.-]*:/i.test(href)
  // The name of a file that lay beside the text leads nowhere from here.
  if (!isAddress) return <span>{props.children}</span>
  return <a {...props} href={href} target="_blank" rel="noreferrer" />
}

/** The part behind "#" is the application's own address. */
function showTarget(event: MouseEvent<HTMLAnchorElement>) {
  event.preventDefault()
  const { hash } = event.currentTarget
  const text = event.currentTarget.closest('.mantine-Typography-root')
  // Sanitising puts a prefix before the ids of the text.
  text
    ?.querySelector(`[id$="${CSS.escape(decodeURIComponent(hash.slice(1)))}"]`)
    ?.scrollIntoView({ block: 'nearest' })
}
