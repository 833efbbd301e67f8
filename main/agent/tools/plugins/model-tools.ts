// The tools that list and install a plugin's models.
import { z } from 'zod'
import { isRecord, textOf } from '../../../../base/values'
import type { OpenRecord } from '../../../../bridge/records'
import { createUuid } from '../../../host'
import { optionalMap, optionalText, requireText } from '../inputs'
import type { ToolContext } from '../tool'
import { normalizePluginValue } from './installed'
import { callPluginMethod } from './methods'
import { definePluginTool } from './plugin-tool'

/**
 * Brings the models of a plugin into one list and has the plugin install one of them. A model is
 * either given as a record or looked up in that list by one of its names, so a plugin without a
 * list can still install a given record. The install is tried with a full payload and then with a
 * bare name. Calls to the plugin go through `callPluginMethod` and are therefore cancelled with
 * the turn.
 */
const INSTALL_METHODS = ['downloadModel', 'installModel', 'pullModel']

export const pluginModelList = definePluginTool({
  name: 'plugin.model_list',
  description: 'Get model list from a plugin via modelLists/checkModelExists.',
  fallback: 'Failed to load plugin models',
  input: { pluginId: z.string() },
  async run(input, _files, context) {
    const pluginId = requireText(input.pluginId, 'pluginId')
    const { method, models } = await listModels(pluginId, context)
    return { pluginId, method, total: models.length, models }
  },
})

export const pluginModelInstall = definePluginTool({
  name: 'plugin.model_install',
  description: 'Install/pull a plugin model. It tries downloadModel/installModel/pullModel methods.',
  fallback: 'Failed to install plugin model',
  input: {
    pluginId: z.string(),
    modelId: optionalText,
    modelValue: optionalText,
    modelName: optionalText,
    uuid: optionalText,
    model: optionalMap,
    options: optionalMap,
  },
  async run({ modelId, modelValue, modelName, ...input }, files, context) {
    const pluginId = requireText(input.pluginId, 'pluginId')
    const extra = await files.checked(input.options ?? {})
    // A model from the plugin's own list isn't checked, because it may name a place outside the workspace.
    const model = input.model
      ? await files.checked(input.model)
      : await findModel(pluginId, [modelId, modelValue, modelName], context)
    // An id is made when none is given, so the model gets one back either way.
    const uuid = textOf(input.uuid) || textOf(extra.uuid) || createUuid()
    // Id and value fill in for each other: a model with only `value: 'base'` gets `base` for both.
    // The names from the input serve only where the model has neither. `extra` is spread last, so
    // `options` win over everything above.
    const payload: OpenRecord = {
      ...model,
      modelId: model.id || model.value || modelId,
      modelValue: model.value || model.id || modelValue,
      modelName: model.name || model.label || modelName,
      uuid,
      ...extra,
    }
    await files.makeFolders()
    const { method, result } = await install(pluginId, payload, context)
    return { pluginId, method, uuid, model, result }
  },
})

async function listModels(pluginId: string, context: ToolContext) {
  const methods = ['modelLists', 'checkModelExists']
  const { method, result } = await callPluginMethod(pluginId, methods, { locale: 'zh' }, context)
  // Plugins answer with a bare array or with a record that holds `models`. Any other answer gives
  // an empty list and no error.
  const list = isRecord(result) ? result.models : result
  return { method, models: Array.isArray(list) ? list.filter(isRecord) : [] }
}

async function findModel(pluginId: string, hints: unknown[], context: ToolContext): Promise<OpenRecord> {
  // Only the first hint with text is used, in the order id, value, name. If it matches no model,
  // the others aren't tried.
  const hint = requireText(hints.map(textOf).find(Boolean), 'modelId/modelValue/modelName/model')
  const { models } = await listModels(pluginId, context)
  // The hint may match any of the four names, whatever its case, so `Base` finds a model with the
  // value `base`. The first match in the plugin's order wins.
  const model = models.find(({ id, value, name, label }) =>
    [id, value, name, label].map(normalizePluginValue).includes(normalizePluginValue(hint)),
  )
  if (!model) throw new Error(`model not found: ${hint}`)
  return model
}

/** Some plugins take only the model's name. */
async function install(pluginId: string, payload: OpenRecord, context: ToolContext) {
  try {
    // Tries each method that the plugin has with the full payload before the name alone is tried.
    // If the turn was stopped meanwhile, the second round throws before it calls the plugin.
    return await callPluginMethod(pluginId, INSTALL_METHODS, payload, context)
  } catch (error) {
    const name = textOf(payload.modelValue) || textOf(payload.modelId)
    // Without a name there is nothing to retry with, so the first error stands. Otherwise an error
    // of the second round replaces it.
    if (!name) throw error
    return callPluginMethod(pluginId, INSTALL_METHODS, name, context)
  }
}
