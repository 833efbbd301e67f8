/*
 * Turns one omission into one line with the role of a note. The kinds without a file are handled
 * first and return early, which leaves only kinds with a `fileName` for the rest of the function.
 * Lines about something that failed have a warning sign and the attribute `data-failed`, while
 * lines about something shortened or left out for its length have scissors and no attribute.
 */
import { CircleAlert, Scissors } from 'lucide-react'
import { withReason } from '../../../base/request-error'
import { describeError } from '../../common/errors/describe-error'
import { type TextPair, useText } from '../../common/texts'
import type { Omission } from '../types'
import css from './messages.module.css'

/** A line under a question that says what the model did not get. */
export function OmissionLine({ omission }: { omission: Omission }) {
  const t = useText()
  if (omission.kind === 'search') {
    const text = t('sivu5037', '未能搜索文档')
    return (
      <div className={css.omission} role="note" data-failed>
        <CircleAlert size={14} />
        {withReason(text, describeError(omission.reason))}
      </div>
    )
  }
  if (omission.kind === 'earlierMessages') {
    return (
      <div className={css.omission} role="note">
        <Scissors size={14} />
        {t('sivu5036', '对话已超出模型可处理的长度，最早的 {{count}} 条消息未发送。', {
          count: omission.count,
        })}
      </div>
    )
  }
  if (omission.kind === 'refusedQuestion') {
    return (
      <div className={css.omission} role="note">
        <Scissors size={14} />
        {t('sivu5447', '此问题超出了模型可处理的长度，后续提问不会附带它。')}
      </div>
    )
  }
  const name = omission.fileName
  // The kinds with `sentChars` sent a part of the file, and the ones handled here did not send its
  // content. For a refused picture the mere presence of `isTooLarge` selects the text for large
  // images, so other refusals must leave the property out instead of setting it to false.
  if (!('sentChars' in omission)) {
    return (
      <div className={css.omission} role="note" data-failed>
        <CircleAlert size={14} />
        {t(...UNSENT_TEXTS['isTooLarge' in omission ? 'largeImage' : omission.kind], { name })}
      </div>
    )
  }
  // Both counts are formatted before they enter the text: 30_000 of 83_000 characters becomes
  // “30,000” and “83,000”.
  const sent = formatCount(omission.sentChars)
  return (
    <div className={css.omission} role="note">
      <Scissors size={14} />
      {omission.kind === 'shortened'
        ? t('sivu2621', '“{{name}}”共 {{total}} 个字符，已发送 {{sent}} 个。', {
            name,
            sent,
            total: formatCount(omission.totalChars),
          })
        : t('sivu2622', '仅发送了“{{name}}”的相关片段（{{sent}} 个字符）。', { name, sent })}
    </div>
  )
}

/**
 * `largeImage` is the one key that is not a kind of omission. The table is read only when a line
 * is rendered, so it can stand below the component.
 */
const UNSENT_TEXTS: Record<'unreadable' | 'unreadableImage' | 'refusedImage' | 'largeImage', TextPair> = {
  unreadable: ['sivu2620', '无法读取“{{name}}”的文字，未发送其内容。'],
  unreadableImage: ['sivu2623', '无法读取图片“{{name}}”，未发送。'],
  refusedImage: ['sivu5427', '附带图片“{{name}}”的提问被拒绝，已改为不附图片发送。'],
  largeImage: ['sivu5462', '附带图片“{{name}}”的提问超出了服务允许的大小，已改为不附此图片发送。'],
}

/** All four languages of the interface group digits in this way. */
const formatCount = new Intl.NumberFormat('en').format
