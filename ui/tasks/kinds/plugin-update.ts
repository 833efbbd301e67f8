import { CodedError } from '../../../base/errors/coded-error'
import { numberOf, type TaskKind } from './task-kind'

/** Installs the listed version of a plugin. The task's key is the plugin's id. */
export const pluginUpdate: TaskKind = {
  label: ['sivu327', '插件安装'],
  maxConcurrency: 2,
  outputFolder: 'sivu_plugin',

  async run({ task, signal, update }, { pluginStore }) {
    // Task lists can come with a copied library, so a plugin is never installed from the address in a stored task.
    const entry = await pluginStore.findListedPlugin(task.batchId)
    signal.throwIfAborted()
    if (!entry) throw new CodedError('pluginNotListed', {})
    update({ config: { ...task.config, manifest: entry } })
    await pluginStore.installPlugin(entry, signal)
  },

  cancel: ({ batchId }, { host }) => host.plugin.cancelPluginUpdate(batchId),

  readProgress: ({ percentage }) => ({ progress: numberOf(percentage) }),
}
