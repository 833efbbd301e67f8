// The form of a service: its initial values, its checks, and the record that is made from it.

import { isEqual } from 'es-toolkit'
import { textOf } from '../../../base/values'
import type { AgentService, AgentServiceInput, AgentServiceModel } from '../../../bridge/ai'
import type { TextPair } from '../../common/texts'
import { getAgentEndpoint, isCustomService, normalizeModel, OLLAMA, slugify } from './service-records'

export interface ServiceForm {
  id: string
  name: string
  apiKey: string
  needApiKey: boolean
  sdkBaseURL: string
  agentBaseURL: string
  models: AgentServiceModel[]
}

const emptyServiceForm: ServiceForm = {
  id: '',
  name: '',
  apiKey: '',
  needApiKey: true,
  sdkBaseURL: '',
  agentBaseURL: '',
  models: [],
}

/** Models are shown and saved under their ids, since requests name them by id. */
export const createServiceForm = (service?: AgentService): ServiceForm =>
  service
    ? {
        id: service.id,
        name: service.name,
        apiKey: service.apiKey,
        needApiKey: service.needApiKey,
        sdkBaseURL: textOf(service.sdkBaseURL),
        agentBaseURL: getAgentEndpoint(service),
        models: service.models.map((model) => ({ ...normalizeModel(model), name: model.id })),
      }
    : emptyServiceForm

const FIELD_LABELS: [keyof ServiceForm, TextPair][] = [
  ['name', ['sivu1117', '服务名称']],
  ['apiKey', ['sivu1961', 'API Key']],
  ['needApiKey', ['sivu2342', '此服务需要密钥']],
  ['sdkBaseURL', ['sivu1962', 'API 请求地址']],
  ['models', ['sivu1124', '模型管理']],
]

/** Returns the labels of the fields in which the form differs from the stored service, or from the form of a new one. */
export function changedFields(form: ServiceForm, service?: AgentService): TextPair[] {
  const stored = createServiceForm(service)
  return FIELD_LABELS.flatMap(([field, label]) => (isEqual(form[field], stored[field]) ? [] : [label]))
}

/** Changes the name. A new service also gets its id from the name. */
export const withName = (form: ServiceForm, name: string, service?: AgentService): ServiceForm => ({
  ...form,
  name,
  id: service ? form.id : newServiceId(name),
})

const newServiceId = (name: string) => `vi_${slugify(toLatin(name))}`

/** Ids are Latin. Other letters are replaced by their code points, or all Chinese names would get the same id. */
const toLatin = (name: string) =>
  name.replace(/[^\p{ASCII}]/gu, (letter) => `-${letter.codePointAt(0)?.toString(36)}-`)

export const isOllama = (service?: AgentService): boolean => service?.id === OLLAMA

/** Services that come with the application have fixed addresses. */
export const hasEditableAddress = (service?: AgentService): boolean =>
  !service || isOllama(service) || isCustomService(service)

export interface FormProblem {
  field: 'name' | 'apiKey' | 'models' | 'sdkBaseURL'
  text: TextPair
}

/** Returns the first problem that keeps the form from being saved. */
export function findProblem(
  form: ServiceForm,
  service: AgentService | undefined,
  services: readonly AgentService[],
): FormProblem | undefined {
  if (!form.name.trim()) return { field: 'name', text: ['sivu1092', '请填写服务名称'] }
  if (!isOllama(service) && form.needApiKey && !form.apiKey.trim()) {
    return { field: 'apiKey', text: ['sivu1093', '请填写 API Key'] }
  }
  // Ollama's models are known only once its address is saved.
  if (!isOllama(service) && !form.models.length)
    return { field: 'models', text: ['sivu1094', '至少添加一个模型'] }
  if (hasEditableAddress(service)) {
    if (!form.sdkBaseURL.trim()) return { field: 'sdkBaseURL', text: ['sivu1992', '请填写 API 请求地址'] }
    if (!isValidHttpUrl(form.sdkBaseURL.trim())) {
      return { field: 'sdkBaseURL', text: ['sivu1993', 'API 请求地址格式不正确（http/https）'] }
    }
  }
  if (!service && services.some(({ id }) => id === form.id)) {
    return { field: 'name', text: ['sivu1098', '服务名称与已有服务冲突'] }
  }
}

export const isValidHttpUrl = (text: string): boolean =>
  ['http:', 'https:'].includes(URL.parse(text)?.protocol ?? '')

/** Makes a service record from the form. Fields of the stored service that the form lacks are kept. */
export function toServiceRecord(form: ServiceForm, service?: AgentService): AgentServiceInput {
  const ollama = isOllama(service)
  const needApiKey = !ollama && form.needApiKey
  const id = service?.id ?? form.id
  return {
    ...service,
    id,
    name: form.name.trim(),
    provider: service?.provider || id,
    description: service?.description ?? '',
    apiKey: needApiKey ? form.apiKey.trim() : '',
    needApiKey,
    sdkBaseURL: hasEditableAddress(service) ? form.sdkBaseURL.trim() : service?.sdkBaseURL,
    agentBaseURL: ollama ? '' : form.agentBaseURL,
    chatStrategy: 'openai',
    imageStrategy: 'https',
    models: form.models.map((model) =>
      normalizeModel({ ...service?.models.find(({ id }) => id === model.id), ...model }),
    ),
    custom: service ? service.custom : true,
  }
}
