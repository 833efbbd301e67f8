/*
 * Shows the chosen model on a button and offers the models in a menu with one submenu for each
 * service. The choice belongs to the parent: it passes the two ids in, and a click on a model
 * reports a new pair through onSelect. The ids are looked up in the list of services on each
 * render, so the button follows changes of either. If the list is empty, a plain button for the
 * configuration takes the place of the menu.
 */
import { Button, Menu, ScrollArea } from '@mantine/core'
import { Check, ChevronDown, Settings } from 'lucide-react'
import {
  type AgentService,
  type AgentServiceModel,
  getAgentModelName,
  getAgentServiceName,
} from '../../common/ai-services'
import { BrandIcon } from '../../common/brand-icon'
import { useText } from '../../common/texts'
import css from './input.module.css'

interface ServiceSelectorProps {
  /** Those that can be used, each with the models that can be chosen. */
  services: readonly AgentService[]
  /**
   * May name a service that is not in the list. The button then has no brand icon and asks for a
   * model.
   */
  serviceId: string
  /**
   * Counts only together with serviceId. If two services list a model with the same id, only that
   * of the chosen service gets the check mark.
   */
  modelId: string
  disabled?: boolean
  /**
   * Gets both ids, because the model may belong to another service than the current one.
   */
  onSelect(serviceId: string, modelId: string): void
  /**
   * Reached from the last item of the menu, or from the button that replaces the menu.
   */
  onConfigure(): void
  /** The list may be out of date. */
  onOpen?(): void
}

/** Chooses a service and one of its models. Without any it leads to where they are set up. */
export function ServiceSelector(props: ServiceSelectorProps) {
  const { services, serviceId, modelId, disabled, onSelect, onConfigure, onOpen } = props
  const t = useText()
  const chosen = services.find(({ id }) => id === serviceId)
  // Searched only within the chosen service, so without a service there is no model either.
  const model = chosen?.models.find(({ id }) => id === modelId)
  // Must stay below useText, because hooks have to run on every render. In this branch there is no
  // menu, so onOpen is not called.
  if (!services.length)
    return (
      <Button
        variant="subtle"
        size="compact-sm"
        leftSection={<Settings size={16} />}
        {...{ disabled }}
        onClick={onConfigure}
      >
        {t('sivu71', '配置服务')}
      </Button>
    )
  // The menu opens with the services it has at that moment. If onOpen makes the parent pass a
  // newer list, the items change on the next render.
  return (
    <Menu position="top-end" onOpen={onOpen}>
      <Menu.Target>
        <Button
          variant="subtle"
          size="compact-sm"
          className={css.model}
          title={t('sivu74', '请选择服务与模型')}
          leftSection={chosen && <BrandIcon serviceId={chosen.id} width={16} height={16} />}
          rightSection={<ChevronDown size={12} />}
          disabled={disabled}
        >
          {model ? getAgentModelName(model) : t('sivu77', '选择模型')}
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Label>{t('sivu74', '请选择服务与模型')}</Menu.Label>
        {services.map((service) => (
          <Menu.Sub key={service.id}>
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
          {t('sivu71', '配置服务')}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}

interface ModelItemProps {
  model: AgentServiceModel
  isChosen: boolean
  /**
   * Takes no ids, because the item doesn't know its service; the caller binds both.
   */
  onChoose(): void
}

/**
 * Passing undefined instead of false to aria-current leaves the attribute out of items that are
 * not chosen.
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
