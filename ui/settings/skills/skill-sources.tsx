/*
 * Shows the user's skill folder with the buttons that act on it, and the switch for the Codex
 * library. Nothing is stored here: the switch follows the loaded roots, so it moves only once the
 * change is saved and the library has been read again.
 */
import { Button, Switch } from '@mantine/core'
import { useId } from 'react'
import { useText } from '../../common/texts'
import { FormRow, FormRows, titleWhenCut } from '../../kit'
import css from './skills.module.css'
import type { SkillLibrary } from './use-skill-library'

/** The folders from which skills are loaded: the user's own and, if switched on, the library of Codex. */
export function SkillSources({ library }: { library: SkillLibrary }) {
  const t = useText()
  // The first id ties the row's label to the switch, the second makes screen readers read the note
  // along with it.
  const [switchId, warningId] = [useId(), useId()]
  // Undefined until the folders are loaded, and the controls are disabled until then. Otherwise
  // saving one of the two values would overwrite the other with a default.
  const { roots } = library
  return (
    <FormRows>
      <FormRow label={t('sivu1173', '用户技能目录')}>
        <div className={css.buttons}>
          <Button disabled={!roots} onClick={library.openRoot}>
            {t('sivu226', '打开')}
          </Button>
          <Button disabled={!roots} onClick={library.chooseRoot}>
            {t('sivu1175', '修改')}
          </Button>
          <Button disabled={!roots} onClick={library.resetRoot}>
            {t('sivu634', '恢复默认')}
          </Button>
        </div>
        <small className={css.path} {...titleWhenCut}>
          {roots?.userRoot}
        </small>
      </FormRow>
      <FormRow label={t('sivu1177', '使用 Codex 技能库')} htmlFor={switchId}>
        <Switch
          id={switchId}
          className={css.switch}
          aria-describedby={warningId}
          disabled={!roots}
          checked={roots?.useCodexLibrary ?? false}
          onChange={(event) => library.switchCodexLibrary(event.currentTarget.checked)}
        />
        <small id={warningId} className={css.note}>
          {t('sivu3021', '开启后，Agent 可以在这台电脑上运行命令。')}
        </small>
      </FormRow>
    </FormRows>
  )
}
