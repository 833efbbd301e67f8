/*
 * Draws the inputs for a workspace draft and keeps no state of its own. An edit hands the caller a
 * complete new draft, which the caller must pass back as `draft` before the inputs show it. The
 * path is read-only: the button beside it just calls `onFolder`, so the caller has to obtain the
 * folder and put its path into the draft.
 */
import { Group, Stack, Textarea, TextInput } from '@mantine/core'
import { FolderOpen } from 'lucide-react'
import { type TextPair, useText } from '../../common/texts'
import { IconButton, PageMark } from '../../kit'
import { IconField } from './icon-field'
import type { WorkspaceDraft } from './workspace-actions'

export interface WorkspaceHints {
  name: TextPair
  path: TextPair
  describe: TextPair
}

/**
 * Each pair is spread into `t` as its arguments, and the result serves as both placeholder and
 * accessible name.
 */
export const defaultHints: WorkspaceHints = {
  name: ['sivu202', '请输入工作空间名称'],
  path: ['sivu203', '设置空间所在文件夹'],
  describe: ['sivu204', '输入描述'],
}

interface WorkspaceFieldsProps {
  draft: WorkspaceDraft
  onChange(draft: WorkspaceDraft): void
  /** The label of the button beside the path, which cannot be typed. */
  folderLabel: string
  onFolder(): void
  /**
   * Replaces the defaults as a whole, so it must hold all three pairs.
   */
  hints?: WorkspaceHints
}

/** Name, icon, folder and description of a workspace. */
export function WorkspaceFields({
  draft,
  onChange,
  folderLabel,
  onFolder,
  hints = defaultHints,
}: WorkspaceFieldsProps) {
  const t = useText()
  // Starts from the draft of the last render. Two changes before the next render would both copy
  // that draft, and the second would undo the first.
  const change = (changes: Partial<WorkspaceDraft>) => onChange({ ...draft, ...changes })
  const nameLabel = t(...hints.name)
  const pathLabel = t(...hints.path)
  const describeLabel = t(...hints.describe)
  return (
    <Stack gap={12}>
      <Group gap={8} wrap="nowrap">
        <TextInput
          flex={1}
          data-autofocus
          aria-label={nameLabel}
          placeholder={nameLabel}
          value={draft.name}
          onChange={(event) => change({ name: event.currentTarget.value })}
        />
        <IconField
          icon={draft.icon}
          fallback={<PageMark size={16} />}
          onChange={(icon) => change({ icon })}
        />
      </Group>
      <Group gap={8} wrap="nowrap">
        <TextInput
          flex={1}
          readOnly
          aria-label={pathLabel}
          placeholder={pathLabel}
          title={draft.path}
          value={draft.path}
        />
        <IconButton size="lg" variant="default" label={folderLabel} onClick={onFolder}>
          <FolderOpen size={16} />
        </IconButton>
      </Group>
      <Textarea
        rows={4}
        aria-label={describeLabel}
        placeholder={describeLabel}
        value={draft.describe}
        onChange={(event) => change({ describe: event.currentTarget.value })}
      />
    </Stack>
  )
}
