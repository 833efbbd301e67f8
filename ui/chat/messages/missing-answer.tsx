/*
 * Offers a way forward when the last question of a session has no complete answer. It describes
 * the failure, if there is one, and adds buttons that fit the cause: asking again, changing the
 * mode or opening the settings of a service. All of it is read from the observed session, so it
 * follows changes there, and the message list shows it only while nothing is being sent or
 * streamed.
 */
import { Button } from '@mantine/core'
import { CircleAlert, RotateCw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { reasonOf } from '../../../base/errors/coded-error'
import { describeError } from '../../common/errors/describe-error'
import { findServiceSettings } from '../../common/errors/service-settings'
import { useText } from '../../common/texts'
import type { ConversationSession } from '../session'
import css from './messages.module.css'

/** Shown when an answer is missing or incomplete, with the reason and buttons to try again. */
export const MissingAnswer = observer(({ session }: { session: ConversationSession }) => {
  const t = useText()
  const { answerFailure: failure, choice, lastQuestion: question, messages } = session
  const openSettings = findServiceSettings(failure)
  // Without a failure, the question itself must be the last message. A question alone gets the
  // retry button with no reason above it, while a question followed by an answer gets nothing. The
  // comparison is by identity, so `lastQuestion` must be the very object that is in `messages`.
  if (!question || (!failure && messages.at(-1) !== question)) return null
  return (
    <div className={css.missing}>
      {Boolean(failure) && (
        <p>
          <CircleAlert size={16} />
          {describeError(failure)}
        </p>
      )}
      <Button size="xs" leftSection={<RotateCw size={14} />} onClick={() => session.askAgain(question)}>
        {t('sivu331', '重试')}
      </Button>
      {reasonOf(failure)?.code === 'agentFormatMissing' && choice.mode === 'agent' && (
        <Button size="xs" onClick={() => choice.setMode('service')}>
          {t('sivu89', '普通模式')}
        </Button>
      )}
      {openSettings && (
        <Button size="xs" onClick={openSettings}>
          {t('sivu71', '配置服务')}
        </Button>
      )}
    </div>
  )
})
