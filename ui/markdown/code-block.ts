// Reads code blocks in the form in which Markdown renderers pass them on, as nested elements.
import { isValidElement, type ReactNode } from 'react'

type CodeProps = { className?: string; children?: ReactNode }

/** Returns the text in nested elements. */
export function flattenCodeChildren(children: ReactNode): string {
  if (children == null) return ''
  if (Array.isArray(children)) return children.map(flattenCodeChildren).join('')
  if (isValidElement<CodeProps>(children)) return flattenCodeChildren(children.props.children)
  return String(children)
}

/** Returns the code in a rendered `pre` element, or undefined if that contains only text. */
export function extractMarkdownCodeBlock(
  children: ReactNode,
): { className?: string; code: string } | undefined {
  const element = [children].flat().find((child) => isValidElement<CodeProps>(child))
  if (!element) return undefined
  const { className, children: code } = element.props
  return { className, code: flattenCodeChildren(code) }
}

/** File extensions by the language name after the fence. Code in other languages is saved as text. */
export const CODE_FILE_EXTENSIONS: Record<string, string> = {
  plaintext: 'txt',
  text: 'txt',
  markdown: 'md',
  md: 'md',
  json: 'json',
  yaml: 'yml',
  yml: 'yml',
  javascript: 'js',
  js: 'js',
  typescript: 'ts',
  ts: 'ts',
  tsx: 'tsx',
  jsx: 'jsx',
  html: 'html',
  css: 'css',
  scss: 'scss',
  xml: 'xml',
  sql: 'sql',
  bash: 'sh',
  shell: 'sh',
  sh: 'sh',
  python: 'py',
  py: 'py',
  java: 'java',
  go: 'go',
  rust: 'rs',
  rs: 'rs',
  cpp: 'cpp',
  c: 'c',
}

export function getCodeFileExtension(language: string): string {
  const name = language.toLowerCase()
  return Object.hasOwn(CODE_FILE_EXTENSIONS, name) ? (CODE_FILE_EXTENSIONS[name] as string) : 'txt'
}
