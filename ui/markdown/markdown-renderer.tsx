import { Typography } from '@mantine/core'
import { memo, useMemo } from 'react'
import Markdown, { type Components } from 'react-markdown'
import rehypeSanitize from 'rehype-sanitize'
import { cn } from '../common/class-names'
import { toDollarSigns } from '../common/formulas'
import { markdownSyntax } from '../common/markdown-syntax'
import { extractMarkdownCodeBlock } from './code-block'
import { loadFormulas, useFormulas } from './formulas'
import { readHtml } from './html'
import { MarkdownCodeBlock, type MarkdownCodeBlockProps } from './markdown-code-block'
import { MarkdownLink } from './markdown-link'
import css from './markdown-renderer.module.css'
import { keepMultiplications } from './multiplication'
import { madeOnce } from './syntax'

const syntax = [madeOnce(markdownSyntax), madeOnce(keepMultiplications)]
const sanitizers = [() => readHtml, rehypeSanitize]

export interface MarkdownRendererProps {
  source: string
  className?: string
  /** Replace the default components, by the name of the element. */
  components?: Components
  /** TeX between single and double dollar signs, and between `\\(` and `\\)` or `\\[` and `\\]`. */
  enableMath?: boolean
  /** For text from outside: keeps only harmless elements and attributes. HTML that formats the text is applied. */
  sanitize?: boolean
  /** Leaves HTML out, which is otherwise shown as text. */
  skipHtml?: boolean
  /** Adds buttons to code blocks for copying and saving. */
  codeBlockActions?: boolean
  inlineCodeClassName?: string
  codeBlockProps?: Omit<MarkdownCodeBlockProps, 'className' | 'children'>
}

/** Renders Markdown, such as answers, descriptions and pages. */
export const MarkdownRenderer = memo(function MarkdownRenderer({
  source,
  className,
  components,
  enableMath = false,
  sanitize = false,
  skipHtml = false,
  codeBlockActions = false,
  inlineCodeClassName,
  codeBlockProps,
}: MarkdownRendererProps) {
  const text = useMemo(() => (enableMath ? toDollarSigns(source) : source), [enableMath, source])
  const formulas = useFormulas(enableMath && text.includes('$'))
  const plugins = useMemo(
    () => ({
      remarkPlugins: [...syntax, ...(formulas?.remarkPlugins ?? [])],
      // Formulas come last, since the sanitiser would remove their elements.
      rehypePlugins: [...(sanitize ? sanitizers : []), ...(formulas?.rehypePlugins ?? [])],
    }),
    [formulas, sanitize],
  )
  const renderers = useMemo(
    () => ({
      ...usualRenderers,
      ...(codeBlockActions && codeRenderers(inlineCodeClassName, codeBlockProps)),
      ...formulas?.components,
      ...components,
    }),
    [codeBlockActions, inlineCodeClassName, codeBlockProps, formulas, components],
  )
  return (
    <Typography className={cn(css.text, className)}>
      <Markdown {...plugins} components={renderers} skipHtml={skipHtml}>
        {text}
      </Markdown>
    </Typography>
  )
})

/**
 * Prepares the parser and the typesetter. For idle time before a text with formulas is shown: the parser's first run takes
 * many times as long as later ones, and a paragraph that is drawn before the typesetter has loaded is parsed twice.
 */
export async function prepareMarkdown() {
  const { remarkPlugins, rehypePlugins } = await loadFormulas()
  Markdown({
    children: '# Title\n\nSome *text*, and $x$.',
    remarkPlugins: [...syntax, ...(remarkPlugins ?? [])],
    rehypePlugins: [...sanitizers, ...(rehypePlugins ?? [])],
  })
}

const usualRenderers: Components = {
  a: MarkdownLink,
  // Tables that are wider than the text can be scrolled.
  table: ({ node: _, ...props }) => (
    <div className={css.table}>
      <table {...props} />
    </div>
  ),
}

function codeRenderers(
  inlineClassName: string | undefined,
  blockProps: MarkdownRendererProps['codeBlockProps'],
): Components {
  return {
    pre({ node: _, children, ...props }) {
      const block = extractMarkdownCodeBlock(children)
      if (!block) return <pre {...props}>{children}</pre>
      return (
        <MarkdownCodeBlock {...blockProps} className={block.className}>
          {block.code}
        </MarkdownCodeBlock>
      )
    },
    code: ({ node: _, className, ...props }) => (
      <code className={cn(css.inlineCode, inlineClassName, className)} {...props} />
    ),
  }
}
