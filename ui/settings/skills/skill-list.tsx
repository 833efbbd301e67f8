/*
 * Lays out the skill library: refresh and import, the source folders, a search field with counts,
 * and a grid of rows. Skills and actions come from the library object, while the search text
 * belongs to the parent and so outlives a visit to a skill's details. Filtering and sorting happen
 * anew in each render and only affect the grid, not the counts.
 */
import { Badge, Button, EmptyState } from '@mantine/core'
import { Plus, RefreshCw, Search, Sparkles } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { AgentSkill } from '../../../bridge/skills'
import { useText } from '../../common/texts'
import { FormHead, LoadingLines, SearchField } from '../../kit'
import { SkillRow } from './skill-row'
import { SkillSources } from './skill-sources'
import { filterSkills, sourceLabel } from './skill-texts'
import css from './skills.module.css'
import type { SkillLibrary } from './use-skill-library'

interface SkillListProps {
  library: SkillLibrary
  search: string
  onSearch(search: string): void
  /** The skill whose details were just closed. */
  focusedId?: string
  onOpen(skill: AgentSkill): void
}

export function SkillList({ library, search, onSearch, focusedId, onOpen }: SkillListProps) {
  const t = useText()
  // The default only spares the code below a check. Whether the first list has arrived is still
  // read from library.skills, which tells loading from an empty library.
  const { skills = [] } = library
  const shown = filterSkills(skills, search, t)
  // Attached only to the row whose id is focusedId. It stays null if that skill was deleted or
  // does not match the search, and then nothing is focused.
  const focusedRow = useRef<HTMLButtonElement>(null)
  // Runs once when the list appears, so returning from the details puts the focus back on the row
  // that was opened. Later searches and refreshes do not move the focus.
  useEffect(() => focusedRow.current?.focus(), [])

  return (
    <>
      <FormHead title={t('sivu913', '技能库')}>
        <Button leftSection={<RefreshCw size={16} />} loading={library.isLoading} onClick={library.refresh}>
          {t('sivu938', '刷新')}
        </Button>
        <ImportButton onImport={library.importSkill} />
      </FormHead>
      <SkillSources library={library} />
      <div className={css.filter}>
        <SearchField
          className={css.search}
          placeholder={t('sivu1172', '搜索技能名称、描述或来源…')}
          leftSection={<Search size={16} />}
          value={search}
          onChange={onSearch}
        />
        <SkillCounts skills={skills} />
      </div>
      {!library.skills && <LoadingLines />}
      {library.skills && shown.length === 0 && <NoSkills isSearching={search !== ''} />}
      <div className={css.grid}>
        {shown.map((skill) => (
          <SkillRow
            key={skill.id}
            ref={skill.id === focusedId ? focusedRow : undefined}
            skill={skill}
            onOpen={() => onOpen(skill)}
            onDelete={() => library.deleteSkill(skill)}
          />
        ))}
      </div>
    </>
  )
}

/**
 * Has a busy state of its own, apart from library.isLoading. It expects onImport not to reject,
 * which holds for the library's importSkill as that handles its own failures; after a rejection
 * the button would go on loading.
 */
function ImportButton({ onImport }: { onImport(): Promise<void> }) {
  const t = useText()
  const [isBusy, setBusy] = useState(false)
  async function importSkill() {
    setBusy(true)
    // The wait covers the folder dialog, the installation and the refresh after it. A cancelled
    // dialog resolves too, which frees the button again.
    await onImport()
    setBusy(false)
  }
  return (
    <Button variant="filled" leftSection={<Plus size={16} />} loading={isBusy} onClick={importSkill}>
      {t('sivu1171', '导入 Skill')}
    </Button>
  )
}

/**
 * Counts the whole library whatever the search: two own skills and one of Codex give a total of 3,
 * then 2 and 1. The source names double as class names in the style sheet.
 */
function SkillCounts({ skills }: { skills: AgentSkill[] }) {
  const t = useText()
  return (
    <div className={css.counts}>
      <Badge className={css.total}>{t('sivu1170', '{{count}} 个技能', { count: skills.length })}</Badge>
      {(['user', 'codex'] as const).map((source) => (
        <Badge key={source} className={css[source]}>
          {sourceLabel(source, t)}: {skills.filter((skill) => skill.source === source).length}
        </Badge>
      ))}
    </div>
  )
}

/**
 * With a search text the user is advised to change it, otherwise to add skills.
 */
function NoSkills({ isSearching }: { isSearching: boolean }) {
  const t = useText()
  return isSearching ? (
    <EmptyState
      className={css.empty}
      icon={<Search size={32} />}
      title={t('sivu1178', '未找到匹配的技能')}
      description={t('sivu1180', '试试其他关键词，或清空搜索后查看全部技能。')}
    />
  ) : (
    <EmptyState
      className={css.empty}
      icon={<Sparkles size={32} />}
      title={t('sivu1179', '当前没有可用技能')}
      description={t('sivu1181', '你可以新建 Skill、导入 Skill，或开启 Codex 技能库。')}
    />
  )
}
