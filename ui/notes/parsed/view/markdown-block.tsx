// One item of a converted document in the chosen reading mode.
import { observer } from 'mobx-react-lite'
import { useMemo } from 'react'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import { languageAttributes } from '../../../common/translation-languages'
import { MarkdownRenderer } from '../../../markdown'
import { buildCaptionsMarkdown, buildTableMarkdown, renderParseItemMarkdown } from '../model/item-markdown'
import {
  captionsOf,
  hasParseItemTranslation,
  type PanelItem,
  type TranslationFields,
} from '../model/parse-item'
import type { ParsedDocument } from '../parsed-document'
import css from './markdown-block.module.css'
import { MarkdownImage, parsedMarkdownComponents } from './markdown-components'

/** Text of 10 points is shown at 15 pixels, and pictures are scaled like it. */
const PX_PER_POINT = 1.5

interface MarkdownBlockProps {
  item: PanelItem
  position: number
  document: ParsedDocument
}

export const MarkdownBlock = observer(({ item, position, document }: MarkdownBlockProps) => {
  const t = useText()
  const { translations } = document
  const { viewMode, translateParams } = translations
  const fields = viewMode === 'original' ? undefined : translations.shown.get(position)
  const translation = hasParseItemTranslation(fields) ? textOf(item, fields) : ''
  const isBilingual = viewMode === 'bilingual' && Boolean(translation)
  const original = !translation || isBilingual ? textOf(item) : ''
  return (
    <div
      className={cn(
        'markdown-block',
        kindClassOf(item),
        isBilingual && 'markdown-block--bilingual',
        css.block,
      )}
      data-uuid={item.uuid}
      data-block-type={item.type}
    >
      <Figure item={item} document={document} />
      {original && (
        // An empty `lang` means that the language is unknown. Without it, the window's language would apply.
        <div className="markdown-block__original" lang="" dir="auto">
          <Text source={original} />
        </div>
      )}
      {translation && (
        <div className="markdown-block__translation" {...languageAttributes(translateParams?.lang)}>
          <Text source={translation} />
        </div>
      )}
      {viewMode === 'bilingual' && translations.isWaiting(position) && (
        <div className={css.waiting}>{t('sivu87', '翻译中')}</div>
      )}
    </div>
  )
})

/** Returns the text of an item without its picture or table, which is shown only once, above both languages. */
function textOf(item: PanelItem, fields?: TranslationFields): string {
  const captions = captionsOf(item, fields)
  if (captions) return buildCaptionsMarkdown(captions)
  return pictureOf(item) ? '' : renderParseItemMarkdown(item, fields)
}

function pictureOf(item: PanelItem): string | undefined {
  if (item.type === 'equation') return item.text?.trim() ? undefined : item.img_path
  return item.type === 'image' || item.type === 'table' ? item.img_path : undefined
}

function kindClassOf(item: PanelItem): string | undefined {
  if (item.type === 'aside_text') return 'markdown-block--aside'
  if (item.type === 'page_meta') return 'markdown-block--page-meta'
  return item.type === 'list' && item.sub_type === 'ref_text' ? 'markdown-block--references' : undefined
}

const Figure = observer(({ item, document }: Omit<MarkdownBlockProps, 'position'>) => {
  const table = useMemo(() => buildTableMarkdown(item), [item])
  if (table) return <Text source={table} />
  const path = pictureOf(item)
  if (!path) return null
  // Converters draw pictures at resolutions of their own; only the layout knows their size on the page.
  const { blockType, bbox } = document.layout.locateParseItem(item) ?? {}
  const width = bbox && blockType?.endsWith(item.type) ? (bbox[2] - bbox[0]) * PX_PER_POINT : undefined
  return (
    <div className={css.picture}>
      <MarkdownImage src={path} alt={captionsOf(item)?.captions[0]} width={width} />
    </div>
  )
})

const Text = ({ source }: { source: string }) => (
  <MarkdownRenderer
    source={source}
    components={parsedMarkdownComponents}
    enableMath
    sanitize
    codeBlockActions
  />
)
