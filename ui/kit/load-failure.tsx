/*
 * Shows a centred notice whose title and button text go through `t`, while the error's message
 * appears as it is. It keeps no state: the button only calls `onRetry`, so the caller does the
 * reloading.
 */
import { Button, EmptyState } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import { useText } from '../common/texts'

/** In the place of a whole page that could not be loaded. */
export function LoadFailure({ error, onRetry }: { error?: Error; onRetry(): void }) {
  const t = useText()
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      icon={<CircleAlert size={32} />}
      title={t('sivu1087', '加载失败')}
      description={error?.message}
    >
      <EmptyState.Actions>
        <Button variant="filled" onClick={onRetry}>
          {t('sivu331', '重试')}
        </Button>
      </EmptyState.Actions>
    </EmptyState>
  )
}
