// The form for converting PDFs to Markdown.

import { Button, Checkbox, Group, Radio, TextInput } from '@mantine/core'
import { range } from 'es-toolkit'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { parsePageSelection, toPageRanges } from '../../../base/pdf/page-selection'
import { cn } from '../../common/class-names'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { type TextPair, useText } from '../../common/texts'
import { trackAction } from '../../common/usage'
import { PdfParsePluginSelector, usePdfParsePluginSelection } from '../../plugins'
import css from '../form/form.module.css'
import type { PdfParseTaskConfig } from './pdf-params'

/**
 * Each pair holds the arguments of one `t` call, and the lines are joined with line breaks under
 * the field. The examples must agree with what `parsePageSelection` accepts.
 */
const RANGE_RULES: TextPair[] = [
  ['sivu678', '格式说明:'],
  ['sivu679', '• 单页: 2'],
  ['sivu680', '• 多页: 2,4,6'],
  ['sivu681', '• 范围: 4-6 (第4-6页)'],
  ['sivu682', '• 倒数: 2--2 (第2页到倒数第2页)'],
  ['sivu683', '• 组合: 2,4-6,8--1'],
]

export interface MineruPanelProps {
  /** Without a page count the form offers no choice of pages, and all are converted. */
  pagesCount?: number
  /**
   * Receives an empty `pageRanges` when the page count is unknown, which stands for all pages.
   * With a known count of 12 and all pages chosen, it receives [[1,12]] instead.
   */
  startParse(config: PdfParseTaskConfig): void
  submitLabel?: string
  submitClassName?: string
  /**
   * Can only add a reason to disable the button; the form's own checks still apply.
   */
  extraSubmitDisabled?: boolean
  /** Whether the panel has no padding, for a dialog that has its own. */
  isFlush?: boolean
}

/**
 * Derives the page list anew on each render from the radio choice, the typed text and the page
 * count. The hint, the validity check and the submitted ranges all use that one list, so they
 * can't disagree.
 */
export const MineruPanel = observer(({ pagesCount, startParse, ...props }: MineruPanelProps) => {
  const t = useText()
  const selection = usePdfParsePluginSelection(useStores().pluginStore)
  const [isOcr, setOcr] = useState(false)
  const [isAllPages, setAllPages] = useState(true)
  // Kept here and not in the field, which is unmounted while all pages are chosen, so the typed
  // text is still there when the user switches back.
  const [pageRange, setPageRange] = useState('')
  // Without a page count this is range(1, 1), an empty list.
  const pages = isAllPages ? range(1, (pagesCount ?? 0) + 1) : parsePageSelection(pageRange, pagesCount ?? 0)
  // An empty list of ranges means all pages to the task, so a typed selection that matches nothing
  // must block the button. Otherwise a mistyped range would convert the whole document.
  const isInvalid = !isAllPages && !pages.length

  const submit = () => {
    const pluginId = selection.selectedPluginId
    trackAction(host, 'pdf-parse', { provider: pluginId, pluginId })
    // Sends ranges in place of single pages: 2,4,5,6 goes out as [2,2] and [4,6].
    startParse({ pluginId, isOcr, pageRanges: toPageRanges(pages) })
  }
  return (
    <div className={cn(css.form, !props.isFlush && css.padded)}>
      <PdfParsePluginSelector selection={selection} />
      <Checkbox
        label={t('sivu529', '启用 OCR')}
        checked={isOcr}
        onChange={(event) => setOcr(event.currentTarget.checked)}
      />
      {pagesCount !== undefined && (
        <>
          <Radio.Group
            label={t('sivu674', '页面选择')}
            value={isAllPages ? 'all' : 'range'}
            onChange={(value) => setAllPages(value === 'all')}
          >
            <Group mt={4}>
              <Radio value="all" label={t('sivu675', '全部页面')} />
              <Radio value="range" label={t('sivu676', '页面范围')} />
            </Group>
          </Radio.Group>
          {!isAllPages && <PageRangeField value={pageRange} isInvalid={isInvalid} onChange={setPageRange} />}
          <p className={css.hint}>
            {t('sivu684', '将转换 {{count}} 页 {{type}}', {
              count: pages.length,
              type: isAllPages ? t('sivu685', '(全部页面)') : t('sivu686', '(指定范围)'),
            })}
          </p>
        </>
      )}
      <Button
        variant="filled"
        className={props.submitClassName}
        disabled={!selection.isReady || isInvalid || props.extraSubmitDisabled}
        onClick={submit}
      >
        {props.submitLabel ?? t('sivu535', '开始转 Markdown')}
      </Button>
    </div>
  )
})

/**
 * Holds no state: the text and its validity come from the panel. An empty field counts as invalid,
 * so the error shows as soon as the user switches to a page range, and the rules stay below it.
 */
function PageRangeField(props: { value: string; isInvalid: boolean; onChange(value: string): void }) {
  const t = useText()
  return (
    <TextInput
      aria-label={t('sivu676', '页面范围')}
      placeholder={t('sivu677', '按下面规则填写指定页数，例如：2,4,6')}
      description={RANGE_RULES.map((rule) => t(...rule)).join('\n')}
      classNames={{ description: css.rules }}
      error={props.isInvalid && t('sivu687', '请输入有效的页面范围')}
      inputWrapperOrder={['input', 'error', 'description']}
      value={props.value}
      onChange={(event) => props.onChange(event.currentTarget.value)}
    />
  )
}
