// Pictures in a note: its own, which are stored in the library, and those to which pasted text refers.
import { type Editor, Node } from '@tiptap/core'
import Image from '@tiptap/extension-image'
import type { Node as FieldNode } from '@tiptap/pm/model'
import { NodeViewWrapper, type ReactNodeViewProps, ReactNodeViewRenderer } from '@tiptap/react'
import { ImagePlus, X } from 'lucide-react'
import { cn } from '../../../common/class-names'
import { storeMessage, useText } from '../../../common/texts'
import { IconButton, OutsidePicture, toast, useDropTarget } from '../../../kit'
import { isPicture } from '../../pictures'
import { NEXT_LINE } from '../insert'
import css from './picture-nodes.module.css'

const BYTES_PER_MB = 1024 * 1024

export interface PictureOptions {
  /** Stores a picture and returns its path in the library. */
  store(file: File): Promise<string>
  addressOf(path: string): string
  onRemove(path: string): void
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    imageUpload: { setImageUploadNode: (attributes?: { absolutePath?: string }) => ReturnType }
  }
}

export const ImageUploadNode = Node.create<PictureOptions>({
  name: 'imageUpload',
  group: 'block',
  atom: true,
  draggable: true,

  addOptions: () => ({
    store: () => Promise.reject(new Error(storeMessage('sivu315', '上传功能未配置'))),
    addressOf: (path) => path,
    onRemove() {},
  }),

  addAttributes: () => ({
    accept: { default: 'image/*' },
    limit: { default: 3 },
    maxSize: { default: 0 },
    absolutePath: { default: null, parseHTML: (element) => element.getAttribute('data-path') },
    url: { default: null },
    alt: { default: null },
  }),

  parseHTML: () => [{ tag: 'div[data-type="image-upload"]' }],
  renderHTML: ({ node }) => ['div', { 'data-type': 'image-upload', 'data-path': node.attrs.absolutePath }],

  addCommands() {
    return {
      setImageUploadNode:
        (attrs) =>
        ({ commands }) =>
          commands.insertContent([{ type: this.name, attrs }, NEXT_LINE]),
    }
  },

  addKeyboardShortcuts: () => ({ Enter: ({ editor }) => openFileDialog(editor) }),

  addNodeView: () => ReactNodeViewRenderer(UploadedPicture),
})

/**
 * Fields for which Enter has already opened the file dialog. If the user has cancelled it, Enter adds a line instead.
 */
const offered = new WeakSet<FieldNode>()

/**
 * When a picture field was just inserted, the caret is in the empty line after it. Enter then opens the file dialog.
 */
function openFileDialog({ state, view }: Editor): boolean {
  const { $from, empty } = state.selection
  const index = $from.index(0)
  const field = index ? state.doc.child(index - 1) : undefined
  const isFree = empty && $from.depth === 1 && !$from.parent.childCount
  if (!isFree || field?.type.name !== 'imageUpload' || field.attrs.absolutePath || offered.has(field))
    return false
  const element = view.nodeDOM($from.before(1) - field.nodeSize)
  const input =
    element instanceof Element ? element.querySelector<HTMLInputElement>('input[type=file]') : null
  if (!input) return false
  offered.add(field)
  input.click()
  return true
}

interface UploadAttributes {
  absolutePath: string | null
  alt: string | null
  /** In bytes. Shown and not enforced; 0 for no limit. */
  maxSize: number
}

function UploadedPicture({
  node,
  extension,
  selected,
  editor,
  deleteNode,
  updateAttributes,
}: ReactNodeViewProps) {
  const t = useText()
  const { store, addressOf, onRemove } = extension.options as PictureOptions
  const { absolutePath: path, alt, maxSize } = node.attrs as UploadAttributes
  if (!path) {
    return (
      <NodeViewWrapper contentEditable={false}>
        <PictureField
          maxSizeBytes={maxSize}
          onChoose={async (file) => {
            const absolutePath = await store(file)
            if (editor.isDestroyed) return
            updateAttributes({ absolutePath })
            editor.commands.focus()
          }}
        />
      </NodeViewWrapper>
    )
  }
  return (
    <NodeViewWrapper
      className={cn(css.picture, selected && css.selected)}
      data-drag-handle
      contentEditable={false}
    >
      <img src={addressOf(path)} alt={alt ?? t('sivu313', '预览图片')} draggable={false} />
      {editor.isEditable && (
        <IconButton
          className={css.remove}
          size="sm"
          label={t('sivu314', '移除图片')}
          onClick={() => {
            deleteNode()
            onRemove(path)
          }}
        >
          <X size={16} />
        </IconButton>
      )}
    </NodeViewWrapper>
  )
}

interface PictureFieldProps {
  maxSizeBytes: number
  onChoose(file: File): Promise<void>
}

/** An empty picture field. A click opens the file dialog, and a picture can be dropped on it. */
function PictureField({ maxSizeBytes, onChoose }: PictureFieldProps) {
  const t = useText()
  const choose = async (file: File | undefined) => {
    try {
      await onChoose(requirePicture(file))
    } catch (error) {
      console.error('Upload failed:', error)
      toast.error(storeMessage('sivu243', '保存失败'), error)
    }
  }
  const { isOver, dropProps } = useDropTarget({
    accepts: (types) => types.includes('Files'),
    onDrop: ({ files }, event) => {
      event.stopPropagation()
      void choose(files[0])
    },
  })
  return (
    <label className={css.field} data-over={isOver || undefined} {...dropProps}>
      <ImagePlus size={20} />
      <span>
        <b>{t('sivu310', '点击选择')}</b> {t('sivu311', '或拖拽到此处')}
      </span>
      {maxSizeBytes > 0 && (
        <small>{t('sivu312', '单个文件最大 {{maxMb}} MB。', { maxMb: maxSizeBytes / BYTES_PER_MB })}</small>
      )}
      <input
        type="file"
        accept="image/*"
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? []
          currentTarget.value = '' // Otherwise choosing the same file again after a failure would fire no event.
          void choose(file)
        }}
      />
    </label>
  )
}

/** Throws for other files: any file can be dropped, and the file dialog can show all files. */
function requirePicture(file: File | undefined): File {
  if (!file) throw new Error(storeMessage('sivu316', '没有可上传的文件'))
  if (!isPicture(file)) throw new Error(storeMessage('sivu317', '文件无效'))
  return file
}

export const OutsideImage = Image.configure({ allowBase64: true }).extend({
  addNodeView: () => ReactNodeViewRenderer(ReferencedPicture),
})

/** A picture within a line of text, as in Markdown files. Pasted pictures become blocks. */
export const InlineImage = Node.create({
  name: 'inlineImage',
  group: 'inline',
  inline: true,
  draggable: true,
  addAttributes: () => ({ src: { default: null }, alt: { default: null }, title: { default: null } }),
  parseHTML: () => [{ tag: 'img[data-type="inline-image"]', priority: 60 }],
  renderHTML: ({ HTMLAttributes }) => ['img', { ...HTMLAttributes, 'data-type': 'inline-image' }],
  addNodeView: () => ReactNodeViewRenderer(ReferencedPicture),
})

function ReferencedPicture({ node, selected }: ReactNodeViewProps) {
  const { src, alt } = node.attrs as { src: string | null; alt: string | null }
  const isEmbedded = /^data:image\//i.test(src ?? '')
  return (
    <NodeViewWrapper
      as={node.isInline ? 'span' : 'div'}
      className={cn(!node.isInline && css.picture, selected && css.selected)}
      data-drag-handle
      contentEditable={false}
    >
      {isEmbedded ? (
        <img src={src ?? ''} alt={alt ?? ''} draggable={false} />
      ) : (
        <OutsidePicture src={src ?? ''} alt={alt ?? ''} />
      )}
    </NodeViewWrapper>
  )
}
