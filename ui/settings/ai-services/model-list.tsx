import { Input, Pill, Text } from '@mantine/core'
import type { RefObject } from 'react'
import type { AgentServiceModel } from '../../../bridge/ai'
import { useText } from '../../common/texts'
import { AddModel } from './add-model'
import css from './model-list.module.css'
import { getModelCategoryLabel } from './service-records'

interface ModelListProps {
  models: AgentServiceModel[]
  /** Ollama says itself which models it has. */
  isReadOnly: boolean
  problem?: string
  addButton: RefObject<HTMLButtonElement | null>
  onChange(models: AgentServiceModel[]): void
}

export function ModelList({ models, isReadOnly, problem, addButton, onChange }: ModelListProps) {
  const t = useText()
  const remove = (removed: AgentServiceModel) => {
    onChange(models.filter(({ id }) => id !== removed.id))
    addButton.current?.focus() // the button that had the focus is gone
  }
  return (
    <>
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
      {problem && <Input.Error mt={8}>{problem}</Input.Error>}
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
