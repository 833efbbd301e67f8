/*
 * Draws the control for picking an AI service and one of its models. The choice comes in as ids
 * through the props and goes out through `onSelect`, so the button shows a new model only once the
 * caller passes the new ids back. An empty service list leaves a single button that calls
 * `onConfigure`. Otherwise a trigger opens a menu with a submenu for each service, whose entries
 * report the service id and the model id together.
 */
import { Button, Menu, ScrollArea } from '@mantine/core'
import { Check, ChevronDown, Settings } from 'lucide-react'
import {
  type AgentModelType,
  type AgentService,
  type AgentServiceModel,
  getAgentModelName,
  getAgentServiceName,
} from '../ai-services'
import { BrandIcon } from '../brand-icon'
import { cn } from '../class-names'
import { insidePanel } from '../dropdowns'
import { type TextPair, useText } from '../texts'
import css from './service-menu.module.css'

interface ServiceMenuProps {
  modelType?: AgentModelType
  /** The usable services, each with the models that can be chosen. */
  services: readonly AgentService[]
  /**
   * This id need not occur in `services`. If it doesn't, the button has no icon and no entry is
   * marked.
   */
  serviceId: string
  modelId: string
  disabled?: boolean
  className?: string
  /** The menu lies in a popover, which a click into the menu must not close. */
  isWithinPanel?: boolean
  /**
   * Both ids are needed, since two services can list a model with the same id.
   */
  onSelect(serviceId: string, modelId: string): void
  onConfigure(): void
  /** Called when the menu opens, since the list may be out of date. */
  onOpen?(): void
}

/**
 * Each pair is a text key and its Chinese wording, spread into `t`. The `Record` type makes the
 * compiler demand labels for a newly added model type.
 */
const LABELS: Record<AgentModelType, { configure: TextPair; prompt: TextPair; placeholder: TextPair }> = {
  chat: {
    configure: ['sivu71', '配置服务'],
    prompt: ['sivu74', '请选择服务与模型'],
    placeholder: ['sivu77', '选择模型'],
  },
  embedding: {
    configure: ['sivu69', 'Embedding 服务'],
    prompt: ['sivu72', '请选择 Embedding 服务与模型'],
    placeholder: ['sivu75', '选择Embedding'],
  },
  rerank: {
    configure: ['sivu70', '重排服务'],
    prompt: ['sivu73', '请选择重排服务与模型'],
    placeholder: ['sivu76', '选择重排模型'],
  },
}

/** Chooses a service and one of its models. Without any service it is a button to the settings. */
export function ServiceMenu(props: ServiceMenuProps) {
  const { modelType = 'chat', services, serviceId, modelId, disabled, onSelect, onConfigure, onOpen } = props
  const t = useText()
  const configureLabel = t(...LABELS[modelType].configure)
  const prompt = t(...LABELS[modelType].prompt)
  const chosen = services.find(({ id }) => id === serviceId)
  // The model is looked up only within the chosen service. With service `a` and a model id `gone`
  // that `a` doesn't list, `model` is undefined and the button shows the raw id `gone`; with an
  // empty model id it shows the placeholder.
  const model = chosen?.models.find(({ id }) => id === modelId)
  // This return has to stay below the `useText` hook, because the list can fill up between two
  // renders and React needs the same hooks in both. `onOpen` isn't called from this form.
  if (!services.length)
    return (
      <Button
        variant="subtle"
        size="compact-sm"
        className={props.className}
        title={configureLabel}
        leftSection={<Settings size={16} />}
        disabled={disabled}
        onClick={onConfigure}
      >
        {configureLabel}
      </Button>
    )
  // Spreading false or undefined adds no props, so outside a panel the menu keeps its defaults.
  return (
    <Menu position="top-end" onOpen={onOpen} {...(props.isWithinPanel && insidePanel)}>
      <Menu.Target>
        <Button
          variant="subtle"
          size="compact-sm"
          className={cn(css.model, props.className)}
          title={prompt}
          leftSection={chosen && <BrandIcon serviceId={chosen.id} width={16} height={16} />}
          rightSection={<ChevronDown size={12} />}
          disabled={disabled}
        >
          {model ? getAgentModelName(model) : modelId || t(...LABELS[modelType].placeholder)}
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Label>{prompt}</Menu.Label>
        {services.map((service) => (
          <Menu.Sub key={service.id} floatingStrategy={props.isWithinPanel ? 'fixed' : undefined}>
            <Menu.Sub.Target>
              <Menu.Sub.Item
                leftSection={<BrandIcon serviceId={service.id} width={16} height={16} />}
                className={css.service}
                aria-current={service.id === serviceId || undefined}
              >
                {getAgentServiceName(service)}
                <small className={css.hint}>
                  {t('sivu68', '{{count}} 个模型', { count: service.models.length })}
                </small>
              </Menu.Sub.Item>
            </Menu.Sub.Target>
            <Menu.Sub.Dropdown>
              <ScrollArea.Autosize mah="50vh">
                {service.models.map((one) => (
                  <ModelItem
                    key={one.id}
                    model={one}
                    isChosen={service.id === serviceId && one.id === modelId}
                    onChoose={() => onSelect(service.id, one.id)}
                  />
                ))}
              </ScrollArea.Autosize>
            </Menu.Sub.Dropdown>
          </Menu.Sub>
        ))}
        <Menu.Divider />
        <Menu.Item leftSection={<Settings size={16} />} onClick={onConfigure}>
          {configureLabel}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}

interface ModelItemProps {
  model: AgentServiceModel
  /**
   * True only if the service matches as well, so a model id that two services share gets one check
   * mark.
   */
  isChosen: boolean
  onChoose(): void
}

/**
 * `isChosen || undefined` leaves the attribute out for the other models, where a plain false would
 * be written as the text "false".
 */
const ModelItem = ({ model, isChosen, onChoose }: ModelItemProps) => (
  <Menu.Item
    rightSection={isChosen && <Check size={16} />}
    aria-current={isChosen || undefined}
    onClick={onChoose}
  >
    {getAgentModelName(model)}
    {model.description && <small className={css.hint}>{model.description}</small>}
  </Menu.Item>
)
