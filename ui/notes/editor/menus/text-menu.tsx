/*
 * Shows a toolbar beside the selected text and applies marks, colours, links, formulas and
 * alignment to it. The place hook decides when and where the toolbar appears, and the buttons read
 * their pressed state from the editor. Each action is a command chain on the current selection,
 * and after most of them the toolbar closes. The text colour is the exception: it leaves the
 * toolbar open, and a change of colour doesn't call focus, so that the picker can keep it.
 */
import { Popover, Portal } from '@mantine/core'
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Bold,
  Highlighter,
  Italic,
  Link2,
  type LucideIcon,
  Palette,
  Sigma,
  Strikethrough,
  Underline,
} from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { type TextPair, useText } from '../../../common/texts'
import { ColorPicker, IconButton, ToolRule } from '../../../kit'
import { insertFormula } from './block-commands'
import { HighlightPopover } from './highlight-popover'
import { LinkPopover } from './link-popover'
import css from './text-menu.module.css'
import { useTextMenuPlace } from './text-menu-place'

/** The toolbar beside selected text. The selection stays while the user presses its buttons. */
export function TextMenu({ editor }: { editor: Editor }) {
  const card = useRef<HTMLDivElement>(null)
  // The hook needs the card for two things: its size, to place it, and its element, to tell
  // presses inside it from those outside, which close the menu.
  const { place, close } = useTextMenuPlace(editor, card)
  return (
    <Portal>
      {place && (
        <div
          ref={card}
          className={css.card}
          role="toolbar"
          style={{ top: place.top, left: place.left }}
          data-settled={place.isSettled || undefined}
        >
          <MainToolbarContent editor={editor} side={place.side} onClose={close} />
        </div>
      )}
    </Portal>
  )
}

/**
 * Each name goes to isActive and toggleMark, so it must be the name of a mark in the editor's
 * schema.
 */
const marks: { name: string; icon: LucideIcon; text: TextPair }[] = [
  { name: 'bold', icon: Bold, text: ['sivu440', '粗体'] },
  { name: 'italic', icon: Italic, text: ['sivu441', '斜体'] },
  { name: 'strike', icon: Strikethrough, text: ['sivu442', '删除线'] },
  { name: 'underline', icon: Underline, text: ['sivu444', '下划线'] },
]

/**
 * Here the names are values of the textAlign attribute, not marks.
 */
const alignments: { name: string; icon: LucideIcon; text: TextPair }[] = [
  { name: 'left', icon: AlignLeft, text: ['sivu409', '左对齐'] },
  { name: 'center', icon: AlignCenter, text: ['sivu410', '居中对齐'] },
  { name: 'right', icon: AlignRight, text: ['sivu411', '右对齐'] },
  { name: 'justify', icon: AlignJustify, text: ['sivu412', '两端对齐'] },
]

interface MainToolbarProps {
  editor: Editor
  /** The side to which the popovers open. */
  side: 'top' | 'bottom'
  /**
   * Hides the toolbar until the selection changes again. Formatting alone keeps the selection, so
   * nothing else would close it after a button was pressed.
   */
  onClose(): void
}

/**
 * This is a component of its own so that it follows the editor's state only while the toolbar is
 * shown.
 */
function MainToolbarContent({ editor, side, onClose }: MainToolbarProps) {
  const t = useText()
  const state = useEditorState({
    editor,
    // Picks out just the values that the buttons show. Text for which no alignment is active
    // counts as left, so one alignment button is always pressed.
    selector: ({ editor }) => ({
      active: [...marks, { name: 'highlight' }, { name: 'link' }]
        .filter(({ name }) => editor.isActive(name))
        .map(({ name }) => name),
      alignment: alignments.find(({ name }) => editor.isActive({ textAlign: name }))?.name ?? 'left',
      color: editor.getAttributes('textStyle').color as string | undefined,
      highlight: editor.getAttributes('highlight').color as string | undefined,
      href: editor.getAttributes('link').href as string | undefined,
    }),
  })
  // Knows only the names that the selector asked for. For any other mark it returns false, even
  // where that mark is set, so a new button needs its name in that list too.
  const isActive = (name: string) => state.active.includes(name)
  return (
    <>
      {marks.map(({ name, icon: Icon, text }) => (
        <MenuButton
          key={name}
          label={t(...text)}
          isPressed={isActive(name)}
          onClick={() => {
            editor.chain().focus().toggleMark(name).run()
            onClose()
          }}
        >
          <Icon size={16} />
        </MenuButton>
      ))}
      <BoxButton
        label={t('sivu389', '高亮')}
        ariaLabel={t('sivu392', '高亮文本')}
        icon={Highlighter}
        side={side}
        isPressed={isActive('highlight')}
      >
        <HighlightPopover
          color={state.highlight}
          onChoose={(color) => {
            const chain = editor.chain().focus()
            // Choosing the current colour again removes the highlight, as does choosing none. If
            // the text has "#ff0", a second "#ff0" unsets it, while "#0f0" replaces it.
            if (color && color !== state.highlight) chain.setHighlight({ color }).run()
            else chain.unsetHighlight().run()
            onClose()
          }}
        />
      </BoxButton>
      <BoxButton label={t('sivu423', '颜色选择')} icon={Palette} side={side} isPressed={Boolean(state.color)}>
        <ColorPicker
          color={state.color}
          onChange={(color) => editor.chain().setColor(color).run()}
          onClear={() => editor.chain().focus().unsetColor().run()}
        />
      </BoxButton>
      <BoxButton label={t('sivu402', '设置链接')} icon={Link2} side={side} isPressed={isActive('link')}>
        <LinkPopover
          href={state.href}
          onApply={(href) => {
            // A selection within a link is first widened to the whole link. With "more" selected
            // in a linked "read more", both words get the new address instead of becoming two
            // links.
            editor.chain().focus().extendMarkRange('link').setLink({ href }).run()
            onClose()
          }}
          onRemove={() => {
            // Widened as above, or the letters outside the selection would stay linked.
            editor.chain().focus().extendMarkRange('link').unsetLink().run()
            onClose()
          }}
        />
      </BoxButton>
      <MenuButton
        label={t('sivu424', '数学公式')}
        onClick={() => {
          // The function receives the unfinished chain, and nothing happens in the text before the
          // final run.
          insertFormula(editor.chain().focus()).run()
          onClose()
        }}
      >
        <Sigma size={16} />
      </MenuButton>
      <ToolRule />
      {alignments.map(({ name, icon: Icon, text }) => (
        <MenuButton
          key={name}
          label={t(...text)}
          isPressed={state.alignment === name}
          onClick={() => {
            // Alignment belongs to whole blocks, so it also affects the unselected text of each
            // block that the selection touches.
            editor.chain().focus().setTextAlign(name).run()
            onClose()
          }}
        >
          <Icon size={16} />
        </MenuButton>
      ))}
    </>
  )
}

interface MenuButtonProps {
  label: string
  /**
   * Left out for plain actions such as the formula. The button then has no aria-pressed and isn't
   * announced as a toggle.
   */
  isPressed?: boolean
  onClick(): void
  children: ReactNode
}

const MenuButton = ({ isPressed, ...props }: MenuButtonProps) => (
  // The focus stays in the text, and with it the selection.
  <IconButton
    {...props}
    tooltip="top"
    aria-pressed={isPressed}
    onMouseDown={(event) => event.preventDefault()}
  />
)

interface BoxButtonProps {
  label: string
  /** For assistive technology, when the tooltip alone is not clear enough. */
  ariaLabel?: string
  icon: LucideIcon
  side: 'top' | 'bottom'
  /**
   * Tells whether the selection has the format, not whether the popover is open.
   */
  isPressed: boolean
  children: ReactNode
}

function BoxButton({ label, ariaLabel = label, icon: Icon, side, isPressed, children }: BoxButtonProps) {
  // The state is lost when the toolbar closes, so each popover starts closed the next time.
  const [isOpen, setOpen] = useState(false)
  // Without a portal the dropdown lies inside the toolbar's card. In a portal, a press in it would
  // count as outside, and the toolbar would close. The trapped focus leaves the text, but the
  // toolbar stays because the focus is checked only when the selection changes.
  return (
    <Popover opened={isOpen} onChange={setOpen} withinPortal={false} position={side} trapFocus>
      <Popover.Target>
        <IconButton
          label={label}
          aria-label={ariaLabel}
          tooltip="top"
          aria-pressed={isPressed}
          aria-expanded={isOpen}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => setOpen(!isOpen)}
        >
          <Icon size={16} />
        </IconButton>
      </Popover.Target>
      <Popover.Dropdown p={8} aria-label={label}>
        {children}
      </Popover.Dropdown>
    </Popover>
  )
}
