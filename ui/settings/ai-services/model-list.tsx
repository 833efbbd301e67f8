/*
 * Shows the models of a service as removable pills under a head that folds them away. The list
 * belongs to the parent: adding and removing both hand a new array to `onChange`, and the fold
 * state is the parent's too. A read-only list has no controls for changes and explains itself in a
 * note instead.
 */
import { Badge, Button, Input, Pill, Text } from '@mantine/core'
import { ChevronDown, ChevronRight } from 'lucide-react'
import { type RefObject, useId } from 'react'
import type { AgentServiceModel } from '../../../bridge/ai'
import { useText } from '../../common/texts'
import { AddModel } from './add-model'
import css from './model-list.module.css'
import { getModelCategoryLabel } from './service-records'

interface ModelListProps {
  models: AgentServiceModel[]
  /** True for Ollama, which reports by itself which models it has. */
  isReadOnly: boolean
  /** The list can be folded, since some services have hundreds of models. */
  isFolded: boolean
  onFold(isFolded: boolean): void
  /**
   * Shown below the list, and also while the list is folded.
   */
  problem?: string
  /**
   * Owned by the parent, which focuses the button when models are missing. It is empty while the
   * list is folded or read-only, as the button is not rendered then.
   */
  addButton: RefObject<HTMLButtonElement | null>
  /**
   * Gets the complete new list, not just the model that was added or removed.
   */
  onChange(models: AgentServiceModel[]): void
}

export function ModelList({ isFolded, onFold, problem, ...list }: ModelListProps) {
  const t = useText()
  // Links the fold button to the list for screen readers. The link is left out while folded,
  // because no element has this id then.
  const listId = useId()
  const Chevron = isFolded ? ChevronRight : ChevronDown
  return (
    <>
      <div className={css.head}>
        <Button
          size="compact-sm"
          variant="subtle"
          rightSection={<Chevron size={14} />}
          aria-expanded={!isFolded}
          aria-controls={isFolded ? undefined : listId}
          onClick={() => onFold(!isFolded)}
        >
          {t('sivu1126', '模型列表')}
        </Button>
        <Badge variant="light">
          {t('sivu542', '模型')}: {list.models.length}
        </Badge>
      </div>
      {!isFolded && (
        <div id={listId}>
          <Models {...list} />
        </div>
      )}
      {problem && <Input.Error mt={8}>{problem}</Input.Error>}
    </>
  )
}

type ModelsProps = Omit<ModelListProps, 'isFolded' | 'onFold' | 'problem'>

function Models({ models, isReadOnly, addButton, onChange }: ModelsProps) {
  const t = useText()
  // Removes by id, so the ids in a list must be unique. They also serve as the React keys, and the
  // form for adding refuses an id that differs only in case.
  const remove = (removed: AgentServiceModel) => {
    onChange(models.filter(({ id }) => id !== removed.id))
    addButton.current?.focus() // The button that had the focus has been removed.
  }
  return (
    <>
      {!isReadOnly && !models.length && (
        <Text c="dimmed" size="xs" my={8}>
          {t('sivu1128', '暂无模型，请在下方添加。')}
        </Text>
      )}
      <div className={css.models}>
        {models.map((model) => (
          <Pill
            key={model.id}
            className={css.model}
            withRemoveButton={!isReadOnly}
            removeButtonProps={{
              'aria-label': `${t('sivu18', '删除')} ${model.id}`,
              'aria-hidden': false,
              tabIndex: 0,
            }}
            onRemove={() => remove(model)}
          >
            {model.id} <span className={css.kind}>{t(...getModelCategoryLabel(model))}</span>
          </Pill>
        ))}
        {!isReadOnly && (
          <AddModel buttonRef={addButton} models={models} onAdd={(model) => onChange([...models, model])} />
        )}
      </div>
      {isReadOnly && (
        <Text c="dimmed" size="xs" mt={8}>
          {models.length
            ? t('sivu1964', 'Ollama 模型列表会根据当前服务地址自动获取，这里不支持手动新增或编辑。')
            : t('sivu1969', '未获取到 Ollama 模型，请确认服务地址和 Ollama 运行状态。')}
        </Text>
      )}
    </>
  )
}
