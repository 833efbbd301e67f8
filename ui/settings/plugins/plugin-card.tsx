/*
 * Draws one plugin as a card: a large button that selects it, and a foot with either its actions
 * or the progress of its update. The file task that the store holds for the plugin decides between
 * the two, so starting an update makes the buttons vanish. The card therefore takes the focus
 * before an action starts. Failures of an uninstall are reported here, while an update is started
 * without waiting for its result.
 */
import { Button, Progress, UnstyledButton } from '@mantine/core'
import { clamp } from 'es-toolkit'
import { CircleCheck, Cloud, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { describeError } from '../../common/errors/describe-error'
import { useStores } from '../../common/inject'
import { isTaskActive } from '../../common/task-types'
import { useText } from '../../common/texts'
import { confirm, IconButton, titleWhenCut, toast } from '../../kit'
import { getPluginDescription, getPluginTitle, PluginLogo } from '../../plugins'
import { GenerateSkillButton } from './generate-skill-button'
import type { PluginEntry } from './plugin-entries'
import css from './plugins.module.css'

interface PluginCardProps {
  plugin: PluginEntry
  language: string
  /** True if the card should take the focus, since the user has asked for this plugin or has just left its screen. */
  isSelected: boolean
  /**
   * Called by the large button only; the actions in the foot lie outside it and do not select the
   * plugin.
   */
  onSelect(): void
}

export const PluginCard = observer(function PluginCard({
  plugin,
  language,
  isSelected,
  onSelect,
}: PluginCardProps) {
  const t = useText()
  const { pluginStore } = useStores()
  const title = getPluginTitle(plugin, language)
  const task = pluginStore.getFileTaskState(plugin.pluginId)
  // Undefined means that no update is running, and shows the actions. Tasks of other types and
  // finished ones count as none. A negative progress is kept, since it has a meaning for
  // UpdateProgress.
  const percentage = task?.taskType === 'pluginUpdate' && isTaskActive(task) ? task.progress : undefined
  const opener = useRef<HTMLButtonElement>(null)
  // Moves the focus to the large button, which stays while the foot changes. Otherwise the focus
  // would be lost along with the pressed button.
  const focusCard = () => opener.current?.focus()
  // Runs on mount and when isSelected changes, not on each render, so progress updates do not pull
  // the focus back.
  useEffect(() => {
    // A card that comes back while the user types a search must leave the focus in the field.
    if (isSelected && !document.activeElement?.matches('[role="dialog"] input')) opener.current?.focus()
  }, [isSelected])

  return (
    <article
      className={css.card}
      aria-label={title}
      data-has-screen={Boolean(plugin.componentPath) || undefined}
    >
      <UnstyledButton
        ref={opener}
        className={css.opener}
        data-autofocus={isSelected || undefined}
        onClick={onSelect}
      >
        <span className={css.top}>
          <PluginLogo className={css.avatar} plugin={plugin.isOnline ? undefined : plugin} />
          <span className={css.name}>
            <b {...titleWhenCut}>{title}</b>
            <small>
              v{plugin.version || '0.0.0'}
              {plugin.needUpdate && ` → v${plugin.newVersion}`}
              {plugin.isForeign && ` · ${t('sivu5200', '非 Sivu 官方')}`}
            </small>
          </span>
          {plugin.needUpdate && <i className={css.newer} title={t('sivu2435', '有可用更新')} />}
        </span>
        <span className={css.description} {...titleWhenCut}>
          {getPluginDescription(plugin, language)}
        </span>
      </UnstyledButton>
      <div className={css.foot}>
        <span className={css.status}>
          {plugin.isOnline ? <Cloud size={14} /> : <CircleCheck size={14} color="var(--success)" />}
          {plugin.isOnline ? t('sivu518', '未安装') : t('sivu113', '已安装')}
        </span>
        {percentage === undefined ? (
          <CardActions plugin={plugin} title={title} onStart={focusCard} />
        ) : (
          <UpdateProgress
            percentage={percentage}
            label={plugin.isOnline ? t('sivu118', '安装') : t('sivu1082', '更新')}
          />
        )}
      </div>
    </article>
  )
})

interface CardActionsProps {
  plugin: PluginEntry
  title: string
  /** Called before the pressed button disappears, so that the card can take the focus. */
  onStart(): void
}

/**
 * A plugin that is not installed gets only the install button. An installed one gets the skill and
 * uninstall buttons, and the update button as well if a newer version is offered.
 */
function CardActions({ plugin, title, onStart }: CardActionsProps) {
  const { pluginId, isOnline, needUpdate } = plugin
  const t = useText()
  const { pluginStore } = useStores()
  const [isUninstalling, setUninstalling] = useState(false)

  function update() {
    onStart()
    // Serves for a first installation as well as an update. Nothing is awaited: progress returns
    // through the store's task, and a failure through an event that the plugin page listens to.
    pluginStore.updatePlugin(pluginId)
  }

  async function uninstall() {
    onStart()
    const isConfirmed = await confirm({
      title: t('sivu2433', '卸载 {{name}}？', { name: title }),
      text: t('sivu2434', '它的设置和已下载的模型会保留。'),
      action: t('sivu1083', '卸载'),
    })
    // Nothing has been changed up to here, so declining needs no cleanup.
    if (!isConfirmed) return
    // Also disables the update button, so that an update cannot be started from this card during
    // the removal.
    setUninstalling(true)
    try {
      await pluginStore.uninstallPlugin(pluginId)
    } catch (error) {
      // Serves as the heading, and as the detail too when the error has no description.
      const failed = t('sivu1064', '卸载失败')
      toast.error(failed, describeError(error) || failed)
    } finally {
      setUninstalling(false)
    }
  }

  return (
    <span className={css.actions}>
      {!isOnline && <GenerateSkillButton plugin={plugin} title={title} />}
      {!isOnline && (
        <IconButton size="sm" label={t('sivu1083', '卸载')} loading={isUninstalling} onClick={uninstall}>
          <Trash2 size={16} />
        </IconButton>
      )}
      {(isOnline || needUpdate) && (
        <Button size="xs" disabled={isUninstalling} onClick={update}>
          {isOnline ? t('sivu118', '安装') : t('sivu1082', '更新')}
        </Button>
      )}
    </span>
  )
}

/** The progress of an installation. A negative percentage means that the size is unknown. */
function UpdateProgress({ percentage, label }: { percentage: number; label: string }) {
  // 63.5 gives 64, and 120 is cut to 100. NaN is not below zero, so it gets past the first test
  // and becomes 0 through the fallback.
  const value = percentage < 0 ? undefined : clamp(Math.round(percentage) || 0, 0, 100)
  // With an unknown size the bar is full and animated, and aria-valuenow is left out, which marks
  // the progress as indeterminate. The inner bar is hidden from screen readers because the outer
  // element already speaks for it.
  return (
    <span className={css.progress} role="progressbar" aria-label={label} aria-valuenow={value}>
      <Progress value={value ?? 100} animated={value === undefined} aria-hidden />
      {value !== undefined && `${value}%`}
    </span>
  )
}
