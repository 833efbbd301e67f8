/*
 * Displays the growing answer of a running re-segmentation, with a heading and a hint that follow
 * its phase. The job is observable, so each piece of the answer that it is shown renders this view
 * again. The text goes to the scroll hook as well, whose handler receives the scroll events of the
 * box.
 */
import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { useText } from '../../../common/texts'
import { useFollowedEnd } from '../use-followed-end'
import css from './segmentation.module.css'
import type { SegmentationJob } from './segmentation-job'

/** Shows the model's answer in place of the cues while it is being written. */
export const SegmentationPreview = observer(({ job }: { job: SegmentationJob }) => {
  const t = useText()
  const { text } = job
  // The raw answer decides the phase, not the text. After '[0-' the text is still empty, but the
  // model has begun to write, so the heading changes while the hint keeps the box filled.
  const isPlanning = !job.answer
  const scroller = useRef<HTMLDivElement>(null)
  const noteScroll = useFollowedEnd(scroller, text)
  // Fills the placeholder of the same name in both descriptions.
  const limit = { effectiveMaxChars: job.maxCharsPerLine }
  return (
    <section className={css.preview} aria-busy>
      <header>
        <h3>{isPlanning ? t('sivu2133', '正在通读全文并规划分段') : t('sivu2134', '正在逐段智能重分句')}</h3>
        <p>
          {isPlanning
            ? t(
                'sivu2135',
                'AI 会先通读整段字幕并规划更稳妥的处理分段，随后开始流式输出正文。当前生效上限：{{effectiveMaxChars}} 字。',
                limit,
              )
            : t(
                'sivu2136',
                '处理中先展示纯文本结果，全部完成后会自动切换为字幕列表。当前生效上限：{{effectiveMaxChars}} 字。',
                limit,
              )}
        </p>
      </header>
      <div ref={scroller} className={css.text} onScroll={noteScroll}>
        {text.trim() ? (
          text
        ) : (
          <p>
            {isPlanning
              ? t('sivu2137', 'AI 正在阅读整段字幕并规划合适的分段边界，随后会开始返回可预览的文本结果。')
              : t('sivu2138', 'AI 正在逐段生成更自然的断句结果，第一批文本会在这里逐步出现。')}
          </p>
        )}
      </div>
    </section>
  )
})
