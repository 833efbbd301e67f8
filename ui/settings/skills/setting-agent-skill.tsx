import { useCallback, useState } from 'react'
import type { InnerViewProps } from '../../kit'
import { SkillDetail } from './skill-detail'
import { SkillList } from './skill-list'
import { useSkillLibrary } from './use-skill-library'

/** The skill page: the list of the user's and Codex's skills, or the details of one skill. */
export function SettingAgentSkill({ onPathChange, resetSignal }: InnerViewProps) {
  const library = useSkillLibrary()
  const [search, setSearch] = useState('')
  const [opened, setOpened] = useState<{ id: string; resetSignal: number }>()
  const [lastOpenedId, setLastOpenedId] = useState<string>()
  const showList = useCallback(() => setOpened(undefined), [])

  const skill =
    opened?.resetSignal === resetSignal ? library.skills?.find(({ id }) => id === opened.id) : undefined
  // The view is closed, so that it does not return if the deleted skill is imported again.
  if (opened && !skill) showList()

  if (skill) {
    return (
      <SkillDetail
        skill={skill}
        onBack={showList}
        onDelete={() => library.deleteSkill(skill)}
        onPathChange={onPathChange}
      />
    )
  }
  return (
    <SkillList
      library={library}
      search={search}
      onSearch={setSearch}
      focusedId={lastOpenedId}
      onOpen={({ id }) => {
        setOpened({ id, resetSignal })
        setLastOpenedId(id)
      }}
    />
  )
}
