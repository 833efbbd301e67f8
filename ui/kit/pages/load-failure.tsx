import { Button, EmptyState } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import { describeError } from '../../common/errors/describe-error'
import { useText } from '../../common/texts'

interface LoadFailureProps {
  title?: string
  /** By default the text of the error. */
  description?: string
  error?: unknown
  onRetry(): void
}

/** Shown in place of a page that could not be loaded. */
export function LoadFailure({ title, description, error, onRetry }: LoadFailureProps) {
  const t = useText()
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      icon={<CircleAlert size={32} />}
      title={title ?? t('sivu1087', '加载失败')}
      description={description ?? describeError(error)}
    >
      <EmptyState.Actions>
        <Button variant="filled" onClick={onRetry}>
          {t('sivu331', '重试')}
        </Button>
      </EmptyState.Actions>
    </EmptyState>
  )
}
