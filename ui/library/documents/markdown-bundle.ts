// The file name of an exported Markdown archive, and the pictures that it must hold.
import { decodePath } from '../../common/addresses'

export const workspaceFileExportBaseName = ({ name = '' }: { name?: string }): string =>
  name.trim().replace(/\.(md|markdown|txt)$/i, '') || 'Untitled'

/** The alternative text is often a caption, with escaped brackets in it. */
const IMAGE = /!\[(?:\\.|[^\]\\])*\]\(images\/([^)]+)\)/g

export const extractImageFilenamesFromMarkdown = (markdown: string): string[] => [
  ...new Set([...markdown.matchAll(IMAGE)].map(([, name = '']) => decodePath(name))),
]
