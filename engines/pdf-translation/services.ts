// The user's chat services, as the translation panel lists them.
import type { PluginContext } from '../../base/plugin/context'
import { EngineError } from '../common/errors'
import { texts } from './texts'

export async function getServiceConfig(context: PluginContext) {
  const services = await chatServices(context)
  return {
    serviceList: services.map(({ id, name, chatModels, isRestored }) => ({
      name,
      provider: id,
      models: chatModels.map((model) => model.id),
      isRestored,
    })),
    // The panel also offers these two unless they are disabled here. A service of the user may have the same id.
    serviceEnabledMap: Object.fromEntries(
      ['google', 'bing'].map((id) => [id, services.some((one) => one.id === id)]),
    ),
  }
}

/** Without a provider it takes the service that has the model, else the last one used in the panel, else the first. */
export async function chooseModel(
  context: PluginContext,
  { provider, model }: { provider?: string; model?: string },
) {
  const services = await chatServices(context)
  const lastChosen = services.find(({ id }) => id === context.provider)
  const unchosen = services.filter(({ isRestored }) => !isRestored)
  const candidates = lastChosen ? [lastChosen, ...unchosen] : unchosen
  const service = provider
    ? services.find(({ id }) => id === provider)
    : (candidates.find(({ chatModels }) => chatModels.some(({ id }) => id === model)) ?? candidates[0])
  if (!service) throw new EngineError(texts.noService)
  const usualModel = service.chatModels.find(({ id }) => id === context.model) ?? service.chatModels[0]
  return { serviceId: service.id, modelId: model ?? usualModel?.id }
}

const chatServices = async ({ aiServices }: PluginContext) =>
  (await aiServices.list()).filter(({ chatModels }) => chatModels.length)
