// A menu of services, each with a submenu of its models.
import { Combobox, Input, InputBase, Menu } from '@mantine/core'
import { Check, Languages, Settings } from 'lucide-react'
import { useState } from 'react'
import { BrandIcon } from '../../common/brand-icon'
import { insidePanel } from '../../common/dropdowns'
import { useText } from '../../common/texts'
import { IconButton, titleWhenCut } from '../../kit'
import css from './form.module.css'

/**
 * One row of the menu. The length of `models` decides its form: up to one model gives a plain
 * item, two or more give a submenu.
 */
export interface NestedServiceEntry {
  id: string
  name: string
  /** The id whose brand icon is drawn. A plugin has an `iconUrl` instead. */
  iconServiceId?: string
  iconUrl?: string
  /** Shown under the name. */
  detail?: string
  models: { id: string; name: string; description?: string }[]
  /** See `AgentService`. */
  isRestored?: boolean
}

/**
 * A choice is always a pair, because a model id is looked up only within its own service.
 */
export interface ServiceModel {
  serviceId: string
  modelId: string
}

interface NestedServiceSelectorProps {
  /** The title at the top of the menu. */
  title: string
  placeholder: string
  label?: string
  services: NestedServiceEntry[]
  selected: ServiceModel | undefined
  onSelect(choice: ServiceModel): void
  disabled?: boolean
}

/**
 * Holds no choice of its own: it resolves `selected` against `services` on each render and reports
 * picks through `onSelect`. With an empty `services` the button is disabled.
 */
export function NestedServiceSelector(props: NestedServiceSelectorProps) {
  const { title, placeholder, label, services, selected, onSelect, disabled } = props
  const t = useText()
  // A `selected` whose service is no longer in the list finds nothing here, so the button falls
  // back to the placeholder without an icon.
  const service = services.find(({ id }) => id === selected?.serviceId)
  const model = service?.models.find(({ id }) => id === selected?.modelId)
  // The model is named only where there is a choice. With three models and an unknown `modelId`
  // the caption is the default-model text; with one model it is the service's name, whatever
  // `modelId` says.
  const caption =
    service && service.models.length > 1 ? (model?.name ?? t('sivu1590', '默认模型')) : service?.name
  return (
    <div className={css.grow}>
      <Menu position="bottom-start" {...insidePanel}>
        <Menu.Target>
          <InputBase
            component="button"
            type="button"
            pointer
            label={label}
            aria-label={label ? undefined : placeholder}
            disabled={disabled || !services.length}
            leftSection={service && <ServiceIcon service={service} />}
            leftSectionPointerEvents="none"
            rightSection={<Combobox.Chevron />}
            rightSectionPointerEvents="none"
          >
            <span className={css.caption} {...titleWhenCut}>
              {caption ?? <Input.Placeholder>{placeholder}</Input.Placeholder>}
            </span>
          </InputBase>
        </Menu.Target>
        <Menu.Dropdown miw={220}>
          <Menu.Label>{title}</Menu.Label>
          {services.map((entry) => (
            <ServiceItem key={entry.id} service={entry} selected={selected} onSelect={onSelect} />
          ))}
        </Menu.Dropdown>
      </Menu>
    </div>
  )
}

/** A button beside the selector that opens the settings of the chosen service. */
export const ConfigureButton = (props: { label: string; onClick(): void }) => (
  <IconButton variant="default" size={32} {...props}>
    <Settings size={16} />
  </IconButton>
)

function ServiceItem({
  service,
  selected,
  onSelect,
}: { service: NestedServiceEntry } & Pick<NestedServiceSelectorProps, 'selected' | 'onSelect'>) {
  const t = useText()
  const { id: serviceId, name, detail, models } = service
  const icon = <ServiceIcon service={service} />
  // False when nothing is selected, since `serviceId` is a string. That is why `selected.modelId`
  // can be read below without a check.
  const isSelected = serviceId === selected?.serviceId
  // Shared by the plain item and the submenu's items, so both mark and report a choice alike. Both
  // ids must match, as two services may list the same model id.
  const choiceProps = (modelId: string) => {
    const isChosen = isSelected && modelId === selected.modelId
    return {
      className: css.option,
      'aria-current': isChosen || undefined,
      rightSection: isChosen && <Check size={16} />,
      onClick: () => onSelect({ serviceId, modelId }),
    }
  }
  // A service without models can still be picked; it then reports the fallback id instead of a
  // model's.
  if (models.length <= 1)
    return (
      <Menu.Item leftSection={icon} {...choiceProps(models[0]?.id ?? '')}>
        {name}
        {detail && <small>{detail}</small>}
      </Menu.Item>
    )
  // The parent row only opens the submenu and picks nothing itself. It is marked as current
  // whenever its service is selected, even if no model in it matches.
  return (
    <Menu.Sub floatingStrategy="fixed">
      <Menu.Sub.Target>
        <Menu.Sub.Item className={css.option} leftSection={icon} aria-current={isSelected || undefined}>
          {name}
          <small>{t('sivu68', '{{count}} 个模型', { count: models.length })}</small>
        </Menu.Sub.Item>
      </Menu.Sub.Target>
      <Menu.Sub.Dropdown className={css.models}>
        {models.map((model) => (
          <Menu.Item key={model.id} {...choiceProps(model.id)}>
            {model.name}
            {model.description && <small>{model.description}</small>}
          </Menu.Item>
        ))}
      </Menu.Sub.Dropdown>
    </Menu.Sub>
  )
}

/**
 * Tries the brand icon first, then the image at `iconUrl`, then a generic icon.
 */
function ServiceIcon({ service: { iconServiceId, iconUrl } }: { service: NestedServiceEntry }) {
  // Keeps the address that failed, not a mere flag, so that a new `iconUrl` is tried again while
  // the broken one isn't.
  const [failedUrl, setFailedUrl] = useState<string>()
  if (iconServiceId) return <BrandIcon serviceId={iconServiceId} width={16} height={16} />
  if (!iconUrl || iconUrl === failedUrl) return <Languages size={16} />
  return <img className={css.logo} src={iconUrl} alt="" onError={() => setFailedUrl(iconUrl)} />
}
