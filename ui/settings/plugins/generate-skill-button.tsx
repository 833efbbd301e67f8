/*
 * Offers a button that has the host generate a skill from a plugin and reports the outcome as a
 * toast. The manifest is first reduced to the few plain fields that the request needs.
 */
import { compact } from 'es-toolkit'
import { WandSparkles } from 'lucide-react'
import { toJS } from 'mobx'
import { useState } from 'react'
import { restoreError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { PluginManifest } from '../../../bridge/plugins'
import type { SkillPluginInfo } from '../../../bridge/skills'
import { describeError } from '../../common/errors/describe-error'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import { IconButton, toast } from '../../kit'

export function GenerateSkillButton({ plugin, title }: { plugin: PluginManifest; title: string }) {
  const t = useText()
  const [isGenerating, setGenerating] = useState(false)

  async function generate() {
    setGenerating(true)
    try {
      const reply = await host.agent.generateSkillFromPlugin({
        target: 'user',
        overwrite: true,
        plugin: infoOf(plugin),
      })
      // The host can report failure in its reply instead of rejecting. Throwing here brings both
      // kinds to the same catch, and so to one message.
      if (!reply.success) throw restoreError(reply.error)
      const isWritten = reply.data.installMode === 'generated'
      toast.success(isWritten ? t('sivu3020', '技能已生成并安装') : t('sivu1086', 'Skill 已生成'), title)
    } catch (error) {
      toast.error(t('sivu1085', '生成 Skill 失败'), describeError(error) || t('sivu7', '未知错误'))
    } finally {
      // Runs after success and failure alike, so the button can be used again.
      setGenerating(false)
    }
  }

  return (
    <IconButton size="sm" label={t('sivu1084', '生成 Skill')} loading={isGenerating} onClick={generate}>
      <WandSparkles size={16} />
    </IconButton>
  )
}

/**
 * Missing lists and maps become empty ones, and features without text are dropped. toJS turns MobX
 * observables into plain data, so the request carries no proxies.
 */
const infoOf = (plugin: PluginManifest): SkillPluginInfo => ({
  pluginId: plugin.pluginId,
  title: plugin.title,
  name: textOf(plugin.name),
  category: plugin.category,
  features: compact((plugin.features ?? []).map(textOf)),
  needModel: Boolean(plugin.needModel),
  models: toJS(plugin.models) ?? [],
  descriptionLangs: toJS(plugin.descriptionLangs) ?? {},
})
