import { Button, PasswordInput } from '@mantine/core'
import { Lock } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useText } from '../../common/texts'
import css from './password-form.module.css'

interface PasswordFormProps {
  /** True if the last password did not open the document. */
  isWrong: boolean
  onEnter(password: string): void
}

/** Is shown instead of the pages, not as a dialog, so that other tabs can still be used. */
export function PasswordForm({ isWrong, onEnter }: PasswordFormProps) {
  const t = useText()
  const [password, setPassword] = useState('')
  const send = (event: FormEvent) => {
    event.preventDefault()
    if (password) onEnter(password)
  }
  return (
    <div className={css.place}>
      <Lock size={20} />
      <div>{t('sivu2324', '此文档受密码保护，请输入密码以阅读。')}</div>
      <form className={css.form} onSubmit={send}>
        <PasswordInput
          w={240}
          autoFocus
          aria-label={t('sivu2325', '密码')}
          placeholder={t('sivu2325', '密码')}
          error={isWrong && t('sivu2326', '密码错误')}
          value={password}
          onChange={(event) => setPassword(event.currentTarget.value)}
        />
        <Button type="submit" variant="filled" disabled={!password}>
          {t('sivu226', '打开')}
        </Button>
      </form>
    </div>
  )
}
