import { Button, Checkbox, Group, PasswordInput, Stack, TextInput } from '@mantine/core'
import { CircleAlert, CircleCheck } from 'lucide-react'
import { type ChangeEvent, type FormEvent, useState } from 'react'
import { describeError } from '../../common/errors/describe-error'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { SyncResult, WebdavProfile } from '../../common/types'
import { Dialog } from '../../kit'
import { isServerAddress, tidyProfile } from './profiles'
import css from './setting-sync.module.css'

interface ProfileDialogProps {
  profile: WebdavProfile
  isNew: boolean
  onSave(profile: WebdavProfile): void
  onClose(): void
}

export function ProfileDialog({ profile, isNew, onSave, onClose }: ProfileDialogProps) {
  const t = useText()
  const [draft, setDraft] = useState(profile)
  const [isAddressLeft, setAddressLeft] = useState(false)
  const tidy = tidyProfile(draft)
  const isValid = isServerAddress(tidy.url)
  const { isTesting, result, test } = useConnectionTest(tidy)
  const field = (name: 'name' | 'url' | 'username' | 'password') => ({
    value: draft[name],
    autoComplete: 'off',
    onChange: (event: ChangeEvent<HTMLInputElement>) =>
      setDraft({ ...draft, [name]: event.currentTarget.value }),
  })
  const save = (event: FormEvent) => {
    event.preventDefault()
    onSave(tidy)
  }
  return (
    <Dialog title={isNew ? t('sivu2541', '添加配置') : t('sivu2542', '编辑配置')} opened onClose={onClose}>
      <form onSubmit={save}>
        <Stack gap={12}>
          <TextInput label={t('sivu1476', '名称')} data-autofocus {...field('name')} />
          <TextInput
            label={t('sivu2545', '服务器地址')}
            placeholder="https://example.com/dav"
            error={
              isAddressLeft && draft.url && !isValid && t('sivu2550', '地址须以 https:// 或 http:// 开头')
            }
            onBlur={() => setAddressLeft(true)}
            {...field('url')}
          />
          <TextInput label={t('sivu2546', '用户名')} {...field('username')} />
          <PasswordInput label={t('sivu2325', '密码')} {...field('password')} />
          {!profile.isDefault && (
            <Checkbox
              label={t('sivu2547', '设为默认')}
              checked={draft.isDefault}
              onChange={(event) => setDraft({ ...draft, isDefault: event.currentTarget.checked })}
            />
          )}
          {result && <TestResult result={result} />}
        </Stack>
        <Group gap={8} mt={24}>
          <Button mr="auto" loading={isTesting} disabled={!isValid} onClick={test}>
            {t('sivu905', '测试连接')}
          </Button>
          <Button onClick={onClose}>{t('sivu17', '取消')}</Button>
          <Button type="submit" variant="filled" disabled={!isValid}>
            {t('sivu783', '保存')}
          </Button>
        </Group>
      </form>
    </Dialog>
  )
}

/** Tests the connection. The result is dropped when the address or the login changes. */
function useConnectionTest({ url, username, password }: WebdavProfile) {
  const { syncStore } = useStores()
  const account = JSON.stringify([url, username, password])
  const [last, setLast] = useState<{ account: string; result?: SyncResult }>()
  const test = async () => {
    setLast({ account })
    const place = { path: '/', remotePath: '/', strategy: 'both', conflictStrategy: 'remote' } as const
    const result = (await syncStore.connect({ url, username, password, ...place })) || { success: false }
    setLast((latest) => (latest?.account === account ? { account, result } : latest))
  }
  const current = last?.account === account ? last : undefined
  return { isTesting: Boolean(current && !current.result), result: current?.result, test }
}

function TestResult({ result }: { result: SyncResult }) {
  const t = useText()
  const Icon = result.success ? CircleCheck : CircleAlert
  return (
    <p role="status" className={css.result} data-failed={!result.success || undefined}>
      <Icon size={16} />
      {result.success ? t('sivu2548', '连接成功') : describeError(result)}
    </p>
  )
}
