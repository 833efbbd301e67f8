/*
 * Turns the failure in the reader state into a title and description for the shared failure panel,
 * and exports the check for a translated mode, in which an undefined mode counts as the original.
 */
import { reasonOf } from '../../../base/errors/coded-error'
import { describeError } from '../../common/errors/describe-error'
import { useText } from '../../common/texts'
import { DocumentFailure } from '../../library'
import type { ReaderState, ReaderUIProps } from '../core/reader'

/** Says why there are no pages, in their place. */
export function ViewFailure({ reader }: { reader: ReaderUIProps }) {
  const t = useText()
  const { curFile, state, onRetry } = reader
  const failed = t('sivu1087', '加载失败')
  // A cause that yields a reason wins over the kind of failure. Without one, 'missing' gets its
  // own title, and the rest counts as damaged.
  const [title, description] = reasonOf(state.failureCause)
    ? [failed, describeError(state.failureCause)]
    : state.failure === 'missing'
      ? [t('sivu13', '文件不存在'), t('sivu14', '请检查文件是否存在')]
      : [failed, t('sivu2327', '文件已损坏或不是 PDF')]
  return (
    <DocumentFailure
      file={curFile}
      title={title}
      description={description}
      isTranslation={showsTranslation(state)}
      onRetry={onRetry}
    />
  )
}

/** Then the tools for the document lead back to the original. */
export const showsTranslation = ({ currentReadingMode: mode }: ReaderState) =>
  mode !== undefined && mode !== 'original'
