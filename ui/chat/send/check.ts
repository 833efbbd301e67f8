// Checks whether the chosen service and model can answer a question, and explains to the user when they cannot.
import { canUseServiceWithApiKey } from '../../common/ai-services'
import type { TextPair } from '../../common/texts'
import { type ServiceChoice, supportsMode } from '../service-choice'

export interface Refusal {
  text: TextPair
  /** Set when the user can solve the problem in the settings of the services. */
  opensSettings?: true
}

export function refusalOf(
  choice: Pick<ServiceChoice, 'serviceId' | 'modelId' | 'mode' | 'chosen'>,
): Refusal | undefined {
  const { service, model } = choice.chosen
  if (!choice.serviceId || !choice.modelId) return { text: ['sivu57', '请先选择 AI 服务和模型'] }
  if (!service) return { text: ['sivu58', '当前服务或模型不可用，请重新选择'] }
  if (!canUseServiceWithApiKey(service))
    return { text: ['sivu60', '请先在设置中配置该服务的 API Key'], opensSettings: true }
  if (service.id === 'ollama' && service.available === false)
    return { text: ['sivu5034', 'Ollama 未运行。请启动它，或选择其他服务。'] }
  if (service.available === false) return { text: ['sivu59', '当前服务不可用，请先完成配置'] }
  if (!model) return { text: ['sivu58', '当前服务或模型不可用，请重新选择'] }
  if (supportsMode(choice.mode, service, model)) return undefined
  if (!supportsMode('agent', service, model) && !supportsMode('service', service, model))
    return {
      text: ['sivu61', '当前服务/模型既不支持 Agent 模式，也不支持普通模式，请检查地址与模型配置'],
    }
  return choice.mode === 'agent'
    ? {
        text: ['sivu62', '当前服务/模型不支持 Agent 模式，请检查 Agent 地址配置或切换到支持工具调用的模型。'],
      }
    : { text: ['sivu63', '当前服务不支持普通模式，请检查普通模式地址（SDK）配置，或开启 Agent 模式。'] }
}
