// How the elements of a converted document are drawn. Its text is a stranger's, and a translation a model's.
import type { ComponentType } from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import { decodePath, getLocalFileUrl } from '../../../common/addresses'
import type { LibraryFileRecord } from '../../../common/types'
import { OutsidePicture } from '../../../kit'
import type { WorkspaceStore } from '../../../library'
import { parsePathsOf } from '../parse-result'
import css from './markdown-block.module.css'

interface ImageProps {
  src?: string
  alt?: string
  width?: number
}

export interface ItemRenderers {
  MarkdownImage: ComponentType<ImageProps>
  components: Components
}

interface RendererOptions {
  file: LibraryFileRecord
  workspaceStore: Pick<WorkspaceStore, 'getFullPath'>
}

export function createSivuMarkdownComponents({ file, workspaceStore }: RendererOptions): ItemRenderers {
  const { extractedPath } = parsePathsOf(file)
  const addressOf = (source: string) => {
    if (source.startsWith('data:image/')) return source
    if (!extractedPath || !staysInFolder(source)) return undefined
    return getLocalFileUrl(workspaceStore.getFullPath(file.workspaceId ?? '', `${extractedPath}/${source}`))
  }
  function MarkdownImage({ src = '', alt = '', width }: ImageProps) {
    const address = addressOf(src)
    if (!address) return <OutsidePicture src={src} alt={alt} />
    return <img src={address} alt={alt} width={width} draggable={false} />
  }
  const components: Components = {
    img: ({ src = '', alt }) => <MarkdownImage src={/^https?:/i.test(src) ? src : decodePath(src)} alt={alt} />,
    blockquote: ({ node, children }) => <blockquote className={noteClassOf(node)}>{children}</blockquote>,
    em: ({ node, children }) => <em className={noteClassOf(node)}>{children}</em>,
  }
  return { MarkdownImage, components }
}

const staysInFolder = (path: string) =>
  /^[^\\/:][^:]*$/.test(path) && !path.split(/[\\/]/).some((part) => part.trim() === '..')

type Node = NonNullable<ExtraProps['node']>['children'][number]

/** A globe marks a translator's note. */
const noteClassOf = (node: Node | undefined) => (node && hasGlobe(node) ? css.translatorNote : undefined)

const hasGlobe = (node: Node): boolean =>
  'children' in node ? node.children.some(hasGlobe) : node.value.includes('🌐')
