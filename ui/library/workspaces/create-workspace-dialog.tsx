/*
 * Collects the fields of a new workspace in a modal form and has the workspace created. The dialog
 * supplies the frame and the texts, while the draft and the busy flag live in the inner form,
 * which hands the draft to `create` when it is submitted. Success closes the dialog and then tells
 * the caller. After a failure the form stays open with its entries, so that the user can correct
 * them and try again.
 */
import { Button, Group, Text } from '@mantine/core'
import { type FormEvent, useState } from 'react'
import { host } from '../../common/host'
import { type TextPair, useText } from '../../common/texts'
import { Dialog } from '../../kit'
import { FolderIcons } from './icon-tables'
import { useWorkspaceActions, type WorkspaceDraft } from './workspace-actions'
import { defaultHints, WorkspaceFields, type WorkspaceHints } from './workspace-fields'

export interface CreationTexts {
  lead: TextPair
  hints: WorkspaceHints
  /**
   * Title of the notice that `create` shows when it fails. It is translated at the time of
   * submitting.
   */
  failure: TextPair
}

const defaultTexts: CreationTexts = {
  lead: ['sivu201', '创建一个新的工作空间，你的资源都汇总到这里'],
  hints: defaultHints,
  failure: ['sivu193', '创建工作空间失败'],
}

interface CreateWorkspaceDialogProps {
  opened: boolean
  onClose(): void
  /** Called when the new workspace has been created and opened. */
  onCreated?(): void
  /** Replaces the usual texts. */
  texts?: CreationTexts
}

export function CreateWorkspaceDialog({
  opened,
  onClose,
  onCreated,
  texts = defaultTexts,
}: CreateWorkspaceDialogProps) {
  const t = useText()
  const finish = () => {
    onClose()
    onCreated?.()
  }
  return (
    <Dialog title={t('sivu199', '创建工作空间')} opened={opened} onClose={onClose}>
      <Text c="dimmed" mb={16}>
        {t(...texts.lead)}
      </Text>
      <CreationForm texts={texts} onCreated={finish} />
    </Dialog>
  )
}

/**
 * The first icon of the table, `lucide:folder`, is preset, so that a user who picks none still
 * gets a sign.
 */
const emptyDraft: WorkspaceDraft = { name: '', path: '', icon: FolderIcons[0] ?? '', describe: '' }

function CreationForm({ texts, onCreated }: { texts: CreationTexts; onCreated(): void }) {
  const t = useText()
  const { create } = useWorkspaceActions()
  const [draft, setDraft] = useState(emptyDraft)
  const [isBusy, setBusy] = useState(false)
  const folderLabel = t('sivu978', '选择文件夹')

  const chooseFolder = async () => {
    const options = { properties: ['openDirectory' as const], buttonLabel: folderLabel }
    const chosen = await host.openDialog('showOpenDialogSync', options)
    // The answer can be one entry, a list or nothing. Wrapping and flattening covers all three:
    // `[a, b]` and `a` both give `a`, and without a choice `folder` is undefined and the earlier
    // path stays.
    const [folder] = [chosen].flat()
    // Builds on the latest draft, not on the one from before the dialog, so that edits made while
    // waiting are kept.
    if (folder) setDraft((latest) => ({ ...latest, path: folder.path }))
  }
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    setBusy(true)
    const isCreated = await create(draft, t(...texts.failure))
    setBusy(false)
    if (isCreated) onCreated()
  }
  return (
    <form onSubmit={submit}>
      <WorkspaceFields
        draft={draft}
        onChange={setDraft}
        folderLabel={folderLabel}
        hints={texts.hints}
        onFolder={chooseFolder}
      />
      <Group justify="flex-end" mt={16}>
        <Button type="submit" variant="filled" loading={isBusy} disabled={!draft.path || !draft.name.trim()}>
          {t('sivu205', '创建')}
        </Button>
      </Group>
    </form>
  )
}
