/*
 * Draws code from the children that a Markdown renderer supplies, and lets the user copy or save
 * it. The children are flattened to one string, which is displayed, copied and saved alike. The
 * language is taken from the class name; it is shown in the head and decides the file extension on
 * saving.
 */
import { ActionIcon } from '@mantine/core'
import { Check, Copy, Download } from 'lucide-react'
import { memo, type ReactNode, useEffect, useState } from 'react'
import { cn } from '../common/class-names'
import { describeError } from '../common/errors/describe-error'
import { host } from '../common/host'
import { storeMessage, useText } from '../common/texts'
import { copyText, toast } from '../kit'
import { flattenCodeChildren, getCodeFileExtension } from './code-block'
import css from './markdown-code-block.module.css'

export interface MarkdownCodeBlockProps {
  /** "language-" followed by the name of the language. */
  className?: string
  children?: ReactNode
  containerClassName?: string
  headerClassName?: string
  languageClassName?: string
  actionsClassName?: string
  preClassName?: string
  codeClassName?: string
}

const COPIED_MARK_MS = 1200

/** A code block with the name of its language and buttons to copy and save the code. */
export const MarkdownCodeBlock = memo(function MarkdownCodeBlock({
  className,
  children,
  ...classNames
}: MarkdownCodeBlockProps) {
  // `language-js` gives `js`. A class that is only the prefix leaves an empty string, so `||` is
  // needed here rather than `??`.
  const language = className?.replace(/^language-/, '').trim() || 'plaintext'
  const code = flattenCodeChildren(children)
  return (
    <div className={cn(css.block, classNames.containerClassName)}>
      <div className={cn(css.head, classNames.headerClassName)}>
        <span className={cn(css.language, classNames.languageClassName)}>{language}</span>
        <CodeActions className={classNames.actionsClassName} code={code} language={language} />
      </div>
      <pre className={cn(css.code, classNames.preClassName)}>
        <code className={cn(className, classNames.codeClassName)}>{code}</code>
      </pre>
    </div>
  )
})

interface CodeActionsProps {
  code: string
  language: string
  className?: string
}

export function CodeActions({ code, language, className }: CodeActionsProps) {
  const t = useText()
  const [isCopied, copy] = useCopy(code)
  return (
    <span className={cn(css.actions, className)}>
      <CodeButton label={t('sivu897', '下载')} onClick={() => saveCode(code, language)}>
        <Download size={14} />
      </CodeButton>
      <CodeButton label={t('sivu20', '复制')} onClick={copy}>
        {isCopied ? <Check size={14} /> : <Copy size={14} />}
      </CodeButton>
    </span>
  )
}

interface CodeButtonProps {
  label: string
  onClick(): void
  children: ReactNode
}

/**
 * Uses the browser's tooltip. The kit's takes five times as long to draw as the code, which is redrawn while an answer
 * grows.
 */
const CodeButton = ({ label, ...props }: CodeButtonProps) => (
  <ActionIcon size="sm" aria-label={label} title={label} {...props} />
)

function useCopy(code: string) {
  const [isCopied, setCopied] = useState(false)
  // Copying again while the mark shows changes no state, so the running timer is not restarted.
  // The cleanup stops the timer if the buttons disappear first.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MARK_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = async () => {
    // The mark depends on the result of `copyText`, not merely on its having finished.
    if (await copyText(code)) setCopied(true)
  }
  return [isCopied, copy] as const
}

async function saveCode(code: string, language: string) {
  // Languages outside the table give `txt`, so the name, the filter and the check below always
  // have an extension.
  const ext = getCodeFileExtension(language)
  try {
    const chosen = await host.openDialog('showSaveDialogSync', {
      title: storeMessage('sivu897', '下载'),
      defaultPath: `snippet.${ext}`,
      filters: [
        {
          name: storeMessage('sivu4541', '{{kind}} 文件', { kind: language.toUpperCase() }),
          extensions: [ext],
        },
        { name: storeMessage('sivu4540', '所有文件'), extensions: ['*'] },
      ],
    })
    // A cancelled dialog is no failure, so it ends without a message.
    if (!chosen || Array.isArray(chosen)) return
    // The comparison ignores case: with `py`, `notes.PY` keeps its name and `notes` becomes
    // `notes.py`. Another extension is kept and added to, so with `txt`, `notes.md` becomes
    // `notes.md.txt`.
    const isComplete = chosen.path.toLowerCase().endsWith(`.${ext}`)
    const path = isComplete ? chosen.path : `${chosen.path}.${ext}`
    await host.file.saveExtFile(path, { fileName: '', data: code, ext }, true)
    toast.success(storeMessage('sivu5', '导出成功'))
  } catch (error) {
    console.error('Download markdown code block failed:', error)
    // An empty description is also replaced by the text for an unknown error.
    toast.error(storeMessage('sivu6', '导出失败'), describeError(error) || storeMessage('sivu7', '未知错误'))
  }
}
