/*
 * Shows the services as a grid of cards, with a search field and buttons to add a service or open
 * the retrieval settings. The list holds only the search text. Services come in as props, and each
 * action goes back to the parent through a callback. Deleting takes one more step, as the user
 * must confirm it before the parent hears of it.
 */
import { Badge, Button, UnstyledButton } from '@mantine/core'
import { ChevronRight, Plus, Search, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { AgentService } from '../../../bridge/ai'
import { BrandIcon } from '../../common/brand-icon'
import { useText } from '../../common/texts'
import { confirm, FormHead, IconButton, LoadingLines, SearchField, titleWhenCut } from '../../kit'
import { isOllama } from './service-form'
import css from './service-list.module.css'
import { isCustomService } from './service-records'

interface ServiceListProps {
  services: AgentService[]
  /**
   * While this is true, the lines that stand for loading appear, and the message for an empty list
   * is held back.
   */
  isLoading: boolean
  /**
   * Disables adding and deleting while a change is under way. Cards can still be opened.
   */
  isBusy: boolean
  onEdit(service: AgentService): void
  onCreate(): void
  /**
   * Called only after the user has confirmed.
   */
  onDelete(service: AgentService): void
  onShowRetrieval(): void
}

/**
 * `on` collects the callbacks that are passed to buttons unchanged.
 */
export function ServiceList({ services, isLoading, isBusy, onEdit, onDelete, ...on }: ServiceListProps) {
  const t = useText()
  const [searchText, setSearchText] = useState('')
  // Computed at each render, so a reloaded list is filtered by the current search text without
  // further state.
  const found = filterServices(services, searchText)
  const askToDelete = async (service: AgentService) => {
    // Names the service in the question, by its id if the name is empty, so the user can tell
    // which one will go.
    const isWanted = await confirm({
      title: t('sivu15', '确认删除'),
      text: t('sivu1136', '确定要删除自定义服务「{{name}}」吗？此操作不可撤销。', {
        name: service.name || service.id,
      }),
      action: t('sivu18', '删除'),
    })
    if (isWanted) onDelete(service)
  }
  return (
    <>
      <FormHead title={t('sivu1106', '服务管理')}>
        <SearchField
          flex="1 1 120px"
          maw={160}
          leftSection={<Search size={16} />}
          placeholder={t('sivu1107', '搜索服务')}
          value={searchText}
          onChange={setSearchText}
        />
        <Button onClick={on.onShowRetrieval}>{t('sivu1975', '文档增强检索')}</Button>
        <Button variant="filled" leftSection={<Plus size={16} />} disabled={isBusy} onClick={on.onCreate}>
          {t('sivu1108', '添加自定义服务')}
        </Button>
      </FormHead>
      {isLoading && <LoadingLines />}
      {!isLoading && found.length === 0 && <p className={css.none}>{t('sivu1113', '暂无服务')}</p>}
      <div className={css.grid}>
        {found.map((service) => (
          <ServiceCard
            key={service.id}
            service={service}
            isBusy={isBusy}
            onEdit={() => onEdit(service)}
            onDelete={() => askToDelete(service)}
          />
        ))}
      </div>
    </>
  )
}

/**
 * Finds services whose joined fields contain the search text, ignoring case and outer spaces.
 * Blank text returns the list itself.
 */
function filterServices(services: AgentService[], searchText: string): AgentService[] {
  const wanted = searchText.trim().toLowerCase()
  if (!wanted) return services
  // The fields are joined by spaces, so a search can run across neighbours: `llama3 qwen` finds a
  // service with models of these names in this order. Models are searched by name, not by id.
  return services.filter(({ name, provider, id, description, sdkBaseURL, agentBaseURL, models }) =>
    [name, provider, id, description, sdkBaseURL, agentBaseURL, ...models.map((model) => model.name)]
      .filter(Boolean)
      .join(' ')
      .toLowerCase()
      .includes(wanted),
  )
}

interface ServiceCardProps {
  service: AgentService
  isBusy: boolean
  onEdit(): void
  onDelete(): void
}

/**
 * The whole text area is one button that opens the service, even an unavailable one, since that is
 * where its setup is completed. Only Ollama gets a badge for running or not, and only services the
 * user has added get a delete button.
 */
function ServiceCard({ service, isBusy, onEdit, onDelete }: ServiceCardProps) {
  const t = useText()
  const name = service.name || service.provider
  // Zero has a meaning of its own for Ollama: the card then asks the user to check that it is
  // running, instead of showing a count of 0.
  const count = service.models.length
  return (
    <div className={css.card}>
      <span className={css.logo} data-off={!service.available || undefined}>
        <BrandIcon serviceId={brandOf(service)} />
      </span>
      <UnstyledButton
        className={css.open}
        title={service.available ? undefined : t('sivu59', '当前服务不可用，请先完成配置')}
        onClick={onEdit}
      >
        <b {...titleWhenCut}>{name}</b>
        <small>
          {isOllama(service) && !count
            ? t('sivu1112', '请确认 Ollama 已运行，然后刷新。')
            : t('sivu68', '{{count}} 个模型', { count })}
        </small>
      </UnstyledButton>
      {isOllama(service) && (
        <Badge variant="light" color={service.available ? 'green' : 'red'}>
          {service.available ? t('sivu1109', '已启动') : t('sivu1110', '未启动')}
        </Badge>
      )}
      {isCustomService(service) && (
        <IconButton
          className={css.delete}
          size="sm"
          label={`${t('sivu18', '删除')} ${name}`}
          disabled={isBusy}
          onClick={onDelete}
        >
          <Trash2 size={16} />
        </IconButton>
      )}
      <ChevronRight size={14} />
    </div>
  )
}

/** Services that the user has added get a common icon, even if they have the name of a known service. */
const brandOf = (service: AgentService) => (isCustomService(service) ? 'customservice' : service.id)
