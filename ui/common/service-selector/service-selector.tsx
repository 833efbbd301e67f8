import { useEffect, useEffectEvent, useMemo } from 'react'
import {
  type AgentModelType,
  type AgentService,
  listSelectableServices,
  pickPreferredServiceModel,
  type ServiceNeeds,
} from '../ai-services'
import { customEvents, eventBus } from '../events'
import { useAgentServices } from './agent-services'
import { readServiceChoice, rememberServiceChoice, serviceMemoryKey } from './remembered-choice'
import { ServiceMenu } from './service-menu'

interface ServiceSelectorProps extends ServiceNeeds {
  selectedServiceId?: string
  selectedModelId?: string
  modelType?: AgentModelType
  disabled?: boolean
  className?: string
  isWithinPanel?: boolean
  /** Also called without a click: with the remembered choice, or with the first service if there is none. */
  onSelect(serviceId: string, modelId: string, service?: AgentService): void
  onOpenServiceConfig?(): void
}

/** Offers the AI services for a purpose, and selects one by itself if none is selected. */
export function ServiceSelector(props: ServiceSelectorProps) {
  const { selectedServiceId = '', selectedModelId = '', modelType = 'chat' } = props
  const { requireAgentSupport, requireProviderSupport } = props
  const { services, reload } = useAgentServices()
  const usable = useMemo(
    () => listSelectableServices(services ?? [], modelType, { requireAgentSupport, requireProviderSupport }),
    [services, modelType, requireAgentSupport, requireProviderSupport],
  )
  const memoryKey = serviceMemoryKey(modelType, { requireAgentSupport, requireProviderSupport })
  const service = usable.find(({ id }) => id === selectedServiceId)
  const isResolved = service?.models.some(({ id }) => id === selectedModelId) ?? false

  const select = (serviceId: string, modelId: string) => {
    rememberServiceChoice(memoryKey, { serviceId, modelId })
    props.onSelect(
      serviceId,
      modelId,
      usable.find(({ id }) => id === serviceId),
    )
  }
  const selectRemembered = useEffectEvent(() => {
    const wanted = readServiceChoice(memoryKey) ?? { serviceId: selectedServiceId, modelId: selectedModelId }
    const picked = pickPreferredServiceModel(usable, wanted.serviceId, wanted.modelId)
    if (picked) select(picked.service.id, picked.model.id)
    // The choice is kept although the service can't be used, and the host reports the failure.
    else if (wanted.serviceId && services) props.onSelect(wanted.serviceId, wanted.modelId)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list or another selection needs a new look
  useEffect(() => {
    if (isResolved)
      rememberServiceChoice(memoryKey, { serviceId: selectedServiceId, modelId: selectedModelId })
    else selectRemembered()
  }, [usable, isResolved, memoryKey, selectedServiceId, selectedModelId])

  if (!services) return null
  return (
    <ServiceMenu
      modelType={modelType}
      services={usable}
      serviceId={selectedServiceId}
      modelId={selectedModelId}
      disabled={props.disabled}
      className={props.className}
      isWithinPanel={props.isWithinPanel}
      onSelect={select}
      onConfigure={props.onOpenServiceConfig ?? openServiceSettings}
      onOpen={reload}
    />
  )
}

const openServiceSettings = () => eventBus.emit(customEvents.showSetting, { tab: 'agentService' })
