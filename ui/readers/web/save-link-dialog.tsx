/*
 * Shows a form in which the user can give a page a title and a folder before saving it. The
 * address, title and folder are held in local state, which `save` passes to `page.saveLinkPage`,
 * while `page.state` supplies the starting values and the busy sign on the submit button. The
 * folder box opens in a popover, and `isChoosing` keeps Escape from closing the whole dialog
 * meanwhile.
 */
import { Button, Group, Input, Popover, Stack, Text, TextInput } from '@mantine/core'
import { Folder } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type FormEvent, useState } from 'react'
import { useText } from '../../common/texts'
import { Dialog } from '../../kit'
import { FolderBox, type FolderChoice } from '../../library'
import type { LinkPage } from './link-page'

/** Adds the displayed page to the library. Closing the dialog does not stop saving. */
export const SaveLinkDialog = observer(({ page, onClose }: { page: LinkPage; onClose(): void }) => {
  const t = useText()
  // Read only on the first render, so the form keeps its address even if the page moves on while
  // the dialog is open.
  const [url] = useState(page.state.address)
  const [title, setTitle] = useState(page.state.title || 'blank')
  const [folder, setFolder] = useState<FolderChoice>()
  const [isChoosing, setChoosing] = useState(false)

  const save = async (event: FormEvent) => {
    event.preventDefault()
    // If saving fails, the next line is not reached and the dialog stays open with its input. If
    // the user cancels during saving, `onClose` is called again once saving ends.
    await page.saveLinkPage({ url, title: title.trim(), folderId: folder?.folderId ?? '' })
    onClose()
  }
  const choose = (chosen: FolderChoice) => {
    setFolder(chosen)
    setChoosing(false)
  }
  // A chosen folder without a name still gets a label of its own, distinct from the one for no
  // folder.
  const folderName = folder?.folderId ? folder.name || t('sivu106', '未命名') : t('sivu178', '空间')
  return (
    <Dialog opened title={t('sivu778', '添加到 Sivu')} closeOnEscape={!isChoosing} onClose={onClose}>
      <Stack component="form" onSubmit={save}>
        <Text c="dimmed">{t('sivu780', '保存当前页面到应用，可以选择保存位置和自定义标题')}</Text>
        <TextInput
          data-autofocus
          label={t('sivu427', '标题')}
          placeholder={t('sivu782', '页面标题')}
          value={title}
          onChange={(event) => setTitle(event.currentTarget.value)}
        />
        <TextInput readOnly label={t('sivu784', '地址')} placeholder={t('sivu774', 'URL地址')} value={url} />
        <Input.Wrapper label={t('sivu781', '保存位置')} labelElement="div">
          <Popover opened={isChoosing} onChange={setChoosing} position="bottom-start" trapFocus returnFocus>
            <Popover.Target>
              <Button
                fullWidth
                justify="start"
                leftSection={<Folder size={16} />}
                onClick={() => setChoosing(!isChoosing)}
              >
                {t('sivu163', '文件夹')}: {folderName}
              </Button>
            </Popover.Target>
            <Popover.Dropdown p={0}>
              <FolderBox onSelectFolder={choose} />
            </Popover.Dropdown>
          </Popover>
        </Input.Wrapper>
        <Group justify="end" gap="sm">
          <Button onClick={onClose}>{t('sivu17', '取消')}</Button>
          <Button type="submit" variant="filled" loading={page.state.isBusy}>
            {t('sivu783', '保存')}
          </Button>
        </Group>
      </Stack>
    </Dialog>
  )
})
