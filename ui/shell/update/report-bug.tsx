/*
 * Collects an e-mail address and a description and hands them to the host. `step` drives it: the
 * bus event leads from `closed` to `form`, submitting to `sent`, and confirming back to `closed`.
 * The fields live in the component, which renders nothing while closed, so a form that was closed
 * unsent still has its text when it opens again.
 */
import { Button, Group, Stack, Textarea, TextInput } from '@mantine/core'
import { type FormEvent, useState } from 'react'
import { useBusEvent } from '../../common/events'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import { Dialog } from '../../kit'
import { validate } from './email'
import css from './updater.module.css'

const WIDTH_PX = 480

/** Hands a problem report to the host, which writes it to its log. `show:report:bug` opens it. */
export function ReportBug() {
  const t = useText()
  const [step, setStep] = useState<'closed' | 'form' | 'sent'>('closed')
  const [email, setEmail] = useState('')
  const [description, setDescription] = useState('')
  useBusEvent('show:report:bug', ({ show }) => setStep(show ? 'form' : 'closed'))
  // All hooks must stay above this return: React needs the same calls in each render, and the
  // event must be heard while closed.
  if (step === 'closed') return null

  // Needs no check of the fields, because a disabled submit button also keeps Enter from
  // submitting the form.
  const send = (event: FormEvent) => {
    event.preventDefault()
    host.app
      .reportBug({ email, type: 'Bug', description })
      .catch((error) => console.error('The report was not logged:', error))
    setStep('sent')
  }
  // Unlike closing the form, this clears the fields, so the next report starts empty.
  const finish = () => {
    setStep('closed')
    setEmail('')
    setDescription('')
  }

  // The form stays rendered in step `sent`, with the confirmation added to it; `finish` removes
  // both.
  return (
    <>
      <Dialog
        opened
        width={WIDTH_PX}
        title={t('sivu700', 'Sivu AI 问题反馈')}
        onClose={() => setStep('closed')}
      >
        <Stack component="form" gap={12} onSubmit={send}>
          <p className={css.hint}>{t('sivu701', '如有需求和使用问题，欢迎在下方填写反馈。')}</p>
          <TextInput
            data-autofocus
            label={t('sivu702', '常用邮箱')}
            placeholder={t('sivu703', '输入你的常用邮箱')}
            value={email}
            onChange={(event) => setEmail(event.currentTarget.value)}
          />
          <Textarea
            rows={5}
            label={t('sivu704', '问题描述')}
            placeholder={t('sivu699', '请描述你遇到的问题')}
            value={description}
            onChange={(event) => setDescription(event.currentTarget.value)}
          />
          <Group justify="flex-end">
            <Button type="submit" variant="filled" disabled={!validate(email) || !description}>
              {t('sivu707', '继续')}
            </Button>
          </Group>
        </Stack>
      </Dialog>
      {step === 'sent' && (
        <Dialog opened width={WIDTH_PX} title={t('sivu705', '提交成功')} onClose={finish}>
          <p className={css.hint}>{t('sivu706', '我们将加快解决，并给予你反馈。')}</p>
          <Group justify="flex-end" mt={16}>
            <Button data-autofocus variant="filled" onClick={finish}>
              {t('sivu220', '确认')}
            </Button>
          </Group>
        </Dialog>
      )}
    </>
  )
}
