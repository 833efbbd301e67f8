/*
 * Renders two linked dropdowns, one for the service and one for its model. It keeps no state: the
 * parent passes the current choice in and gets each change back as a complete pair of ids.
 */
import { Select } from '@mantine/core'
import {
  type AgentService,
  getAgentModelName,
  getAgentServiceName,
  type QARetrievalSettings,
} from '../../common/ai-services'

type Choice = QARetrievalSettings['embedding']

interface ModelChoiceProps {
  serviceLabel: string
  servicePlaceholder: string
  modelLabel: string
  /** The services, each with the models that can be chosen. */
  services: AgentService[]
  /**
   * An empty id means that nothing is chosen. The dropdown then gets null and shows its
   * placeholder.
   */
  choice: Choice
  /**
   * Gets the two ids and nothing else, so a parent whose record has more fields must merge them
   * in.
   */
  onChange(choice: Choice): void
}

/** Chooses a service and one of its models. A change of the service selects its first model. */
export function ModelChoice({ services, choice, onChange, ...labels }: ModelChoiceProps) {
  // An empty or unlisted service id gives no models, which disables the second dropdown.
  const modelsOf = (serviceId: string) => services.find(({ id }) => id === serviceId)?.models ?? []
  const models = modelsOf(choice.serviceId)
  return (
    <>
      <Select
        label={labels.serviceLabel}
        placeholder={labels.servicePlaceholder}
        allowDeselect={false}
        disabled={!services.length}
        data={services.map((service) => ({ value: service.id, label: getAgentServiceName(service) }))}
        value={choice.serviceId || null}
        onChange={(serviceId) =>
          serviceId && onChange({ serviceId, modelId: modelsOf(serviceId)[0]?.id ?? '' })
        }
      />
      <Select
        label={labels.modelLabel}
        placeholder={labels.modelLabel}
        allowDeselect={false}
        disabled={!models.length}
        data={models.map((model) => ({ value: model.id, label: getAgentModelName(model) }))}
        value={choice.modelId || null}
        onChange={(modelId) => modelId && onChange({ serviceId: choice.serviceId, modelId })}
      />
    </>
  )
}
