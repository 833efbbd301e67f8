// Release notes are HTML from outside. They are rebuilt from the elements that only format text, without attributes.
import { Typography } from '@mantine/core'
import { createElement, type MouseEvent, type ReactNode, useMemo } from 'react'
import { isSafeLink, openOutsideLink } from '../../common/outside-links'

const KEPT =
  /^(h[1-6]|p|div|ul|ol|li|blockquote|pre|code|kbd|strong|b|em|i|del|sub|sup|table|thead|tbody|tr|th|td)$/
const KEPT_EMPTY = /^(br|hr)$/
/** Elements that are removed with their content. All other unknown elements are replaced by their content. */
const DROPPED = /^(script|style|template|noscript|iframe|object|svg|select|textarea)$/

export function ReleaseNotes({ html }: { html: string }) {
  const content = useMemo(() => childrenOf(new DOMParser().parseFromString(html, 'text/html').body), [html])
  return <Typography>{content}</Typography>
}

const childrenOf = (parent: Node): ReactNode[] => [...parent.childNodes].map(toReact)

function toReact(node: Node, key: number): ReactNode {
  if (node instanceof Text) return node.data
  if (!(node instanceof Element) || DROPPED.test(node.localName)) return null
  const tag = node.localName
  if (tag === 'img') return node.getAttribute('alt')
  if (KEPT_EMPTY.test(tag)) return createElement(tag, { key })
  if (KEPT.test(tag)) return createElement(tag, { key }, childrenOf(node))
  const href = node.getAttribute('href') ?? ''
  if (tag !== 'a' || !isSafeLink(href)) return childrenOf(node)
  const open = (event: MouseEvent) => {
    event.preventDefault()
    openOutsideLink(href)
  }
  return (
    <a key={key} href={href} onClick={open}>
      {childrenOf(node)}
    </a>
  )
}
