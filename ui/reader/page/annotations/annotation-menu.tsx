/*
 * Draws the menu of one annotation at the point where it was opened, or the tags popup in its
 * place. `OpenedMenu` carries only an id and a point; the parent looks up the record on each
 * render, so the menu shows its current color and author. Changes leave through the callbacks,
 * while notes, translation, questions and links go to the functions that the popup on the page
 * uses too. Whether color, tags and deletion are enabled depends on the author of the annotation.
 */
import { Menu } from '@mantine/core'
import {
  Check,
  Copy,
  Languages,
  Link,
  MessageCircle,
  MessageSquareText,
  Palette,
  PenLine,
  Tags,
  Trash2,
  UserRoundPlus,
} from 'lucide-react'
import { useState } from 'react'
import type { AnnotationRecord } from '../../../../base/pdf/types'
import { customEvents, eventBus } from '../../../common/events'
import { useText } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { copyText } from '../../../kit'
import { ANNOTATION_COLORS } from '../../constants'
import { canEditAuthoredItem } from '../../core/author-rules'
import type { ReaderUICallbacks } from '../../core/reader'
import { addToNote } from '../passages/add-to-note'
import { askAbout } from '../passages/ask-about'
import { copyAnnotationLink } from '../passages/copy'
import { translatePassage } from '../passages/translate-passage'
import { PointMenu } from '../popups/point-menu'
import { useReaderText } from '../reader-text'
import css from '../toolbar/color-squares.module.css'
import { shownColor } from '../toolbar/icons'
import { addAuthor, lacksAuthor } from './comments'
import { TagsPopup } from './tags-popup'

/** The annotation of the menu, and the position of its button. */
export interface OpenedMenu {
  /**
   * An id instead of the record, so that an open menu never holds an outdated copy.
   */
  id: string
  /**
   * Relative to the viewport, as the cards take it from the bounding rectangle of the button.
   */
  x: number
  y: number
  /** Opens the tags instead of the menu. */
  choosesTags?: boolean
}

interface AnnotationMenuProps {
  menu: OpenedMenu
  /** Undefined after it has been deleted. */
  annotation?: AnnotationRecord
  /**
   * Undefined removes the item that adds an author. A blank name keeps it, but the item then opens
   * the settings.
   */
  authorName?: string
  curFile: LibraryFileRecord
  onUpdate: ReaderUICallbacks['onUpdateAnnotations']
  onDelete(ids: string[]): void
  /**
   * The list responds by focusing the comment field of this card.
   */
  onComment(): void
  onClose(): void
}

/** The menu of an annotation in the list. All cards share one menu. */
export function AnnotationMenu(props: AnnotationMenuProps) {
  const { menu, annotation, curFile, onUpdate, onDelete, onComment, onClose } = props
  const t = useText()
  const name = useReaderText()
  // `menu.choosesTags` counts only when the component mounts. Afterwards the tags item switches to
  // the popup.
  const [choosesTags, chooseTags] = useState(menu.choosesTags ?? false)
  // Must stay below the hooks, which have to run in the same order on every render, also after the
  // deletion.
  if (!annotation) return null
  const { id, type, text, color } = annotation
  // A name of spaces alone counts as none: ' Ann ' gives 'Ann', and '  ' gives ''.
  const author = props.authorName?.trim() ?? ''
  // Guards color, tags and deletion. Commenting and adding an author do not depend on it.
  const mayEdit = canEditAuthoredItem(annotation.authorName, author)

  if (choosesTags) {
    // `menu` brings its `x` and `y` along, so the popup receives the point of the menu it
    // replaces.
    return <TagsPopup params={{ ...menu, annotation }} onUpdateAnnotations={onUpdate} onClose={onClose} />
  }
  // Actions that need text are left out, not disabled, when the annotation has none. A color
  // square shows `shownColor(type, value)`, but the plain `value` is what is compared and saved.
  // The tags item keeps the menu open on a click, because closing it calls `onClose`, and the list
  // would then remove this component before the tags could appear.
  return (
    <PointMenu x={menu.x} y={menu.y} position="bottom-end" className="annotation-popover" onClose={onClose}>
      <Menu.Label>{t('sivu230', '操作')}</Menu.Label>
      {text && (
        <Menu.Item leftSection={<PenLine size={16} />} onClick={() => addToNote(annotation, curFile)}>
          {t('sivu125', '笔记')}
        </Menu.Item>
      )}
      {text && (
        <Menu.Item
          leftSection={<Languages size={16} />}
          onClick={(event) => translatePassage(annotation, curFile, event)}
        >
          {t('sivu321', '翻译')}
        </Menu.Item>
      )}
      {text && (
        <Menu.Item leftSection={<MessageCircle size={16} />} onClick={() => askAbout(annotation)}>
          {t('sivu777', '问答')}
        </Menu.Item>
      )}
      {text && (
        <Menu.Item leftSection={<Copy size={16} />} onClick={() => copyText(text)}>
          {t('sivu20', '复制')}
        </Menu.Item>
      )}
      <Menu.Item leftSection={<Link size={16} />} onClick={() => copyAnnotationLink(id, curFile)}>
        {t('sivu158', '复制链接')}
      </Menu.Item>
      <Menu.Divider />
      <Menu.Sub position="left-start">
        <Menu.Sub.Target>
          <Menu.Sub.Item leftSection={<Palette size={16} />}>{t('sivu843', '颜色')}</Menu.Sub.Item>
        </Menu.Sub.Target>
        <Menu.Sub.Dropdown className="annotation-popover">
          {ANNOTATION_COLORS.map(([key, value]) => (
            <Menu.Item
              key={value}
              disabled={!mayEdit}
              leftSection={<span className={css.square} style={{ background: shownColor(type, value) }} />}
              rightSection={value === color && <Check size={16} />}
              onClick={() => onUpdate([{ id, color: value }])}
            >
              {name(key)}
            </Menu.Item>
          ))}
        </Menu.Sub.Dropdown>
      </Menu.Sub>
      <Menu.Item leftSection={<MessageSquareText size={16} />} onClick={onComment}>
        {t('sivu842', '评论')}
      </Menu.Item>
      {props.authorName !== undefined && (
        <Menu.Item
          leftSection={<UserRoundPlus size={16} />}
          disabled={!lacksAuthor(annotation)}
          onClick={() => (author ? onUpdate([addAuthor(annotation, author)]) : openAuthorSetting())}
        >
          {t('sivu2204', '添加作者')}
        </Menu.Item>
      )}
      <Menu.Item
        leftSection={<Tags size={16} />}
        disabled={!mayEdit}
        closeMenuOnClick={false}
        onClick={() => chooseTags(true)}
      >
        {t('sivu227', '标签')}
      </Menu.Item>
      <Menu.Divider />
      <Menu.Item
        color="red"
        leftSection={<Trash2 size={16} />}
        disabled={!mayEdit}
        onClick={() => onDelete([id])}
      >
        {t('sivu18', '删除')}
      </Menu.Item>
    </PointMenu>
  )
}

/** The user enters the author name in the settings. */
const openAuthorSetting = () => eventBus.emit(customEvents.showSetting, { tab: 'common' })
