// Draws the elements of a converted document. Its text comes from a stranger and its translation from a model, so
// neither is trusted.
import { createContext, use } from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import { decodePath, getLocalFileUrl, isHttpUrl } from '../../../common/addresses'
import { OutsidePicture } from '../../../kit'
import css from './markdown-block.module.css'

/** The absolute path of the conversion's folder; empty when it is unknown. */
export const ResultFolder = createContext('')

export const parsedMarkdownComponents: Components = {
  img: ({ src = '', alt }) => <MarkdownImage src={isHttpUrl(src) ? src : decodePath(src)} alt={alt} />,
  blockquote: ({ node, children }) => <blockquote className={noteClassOf(node)}>{children}</blockquote>,
  em: ({ node, children }) => <em className={noteClassOf(node)}>{children}</em>,
}

/** Shows files only from the conversion's folder, and pictures of the web only when asked to. */
export function MarkdownImage({ src, alt = '', width }: { src: string; alt?: string; width?: number }) {
  const folder = use(ResultFolder)
  const isFile = folder !== '' && staysInFolder(src)
  if (!isFile && !src.startsWith('data:image/')) return <OutsidePicture src={src} alt={alt} />
  return (
    <img src={isFile ? getLocalFileUrl(`${folder}/${src}`) : src} alt={alt} width={width} draggable={false} />
  )
}

const staysInFolder = (path: string) =>
  /^[^\\/:][^:]*$/.test(path) && !path.split(/[\\/]/).some((part) => part.trim() === '..')

type Node = NonNullable<ExtraProps['node']>['children'][number]

/** A globe marks a translator's note. */
const noteClassOf = (node: Node | undefined) => (node && hasGlobe(node) ? css.translatorNote : undefined)

const hasGlobe = (node: Node): boolean =>
  'children' in node ? node.children.some(hasGlobe) : node.value.includes('🌐')
