import { Button, Popover, SegmentedControl, Text, TextInput } from '@mantine/core'
import { Plus } from 'lucide-react'
import { type KeyboardEvent, type Ref, useState } from 'react'
import type { AgentModelType, AgentServiceModel } from '../../../bridge/ai'
import { useText } from '../../common/texts'
import { toast } from '../../kit'
import { MODEL_CATEGORY_OPTIONS, normalizeModel } from './service-records'

interface AddModelProps {
  buttonRef: Ref<HTMLButtonElement>
  models: AgentServiceModel[]
  onAdd(model: AgentServiceModel): void
}

/** A button that opens a small form for a new model. The form is empty each time it opens. */
export function AddModel({ buttonRef, models, onAdd }: AddModelProps) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const [name, setName] = useState('')
  const [category, setCategory] = useState<AgentModelType>('chat')
  const [problem, setProblem] = useState('')
  const open = (isOpen: boolean) => {
    setOpen(isOpen)
    setName('')
    setCategory('chat')
    setProblem('')
  }
  const fail = (problem: string) => {
    setProblem(problem)
    toast.error(t('sivu243', '保存失败'), problem)
  }
  const add = () => {
    const modelId = name.trim()
    if (!modelId) return fail(t('sivu1089', '请填写模型名称'))
    if (models.some(({ id }) => id.toLowerCase() === modelId.toLowerCase())) {
      return fail(t('sivu1079', '该模型已存在'))
    }
    onAdd(normalizeModel({ id: modelId, name: modelId, type: category, category, custom: true }))
    open(false)
    // The model is saved together with the service. If several are added in a row, one notice is enough.
    toast({ id: 'model-added', title: t('sivu1091', '模型已添加'), variant: 'success' })
  }
  // This can't be a form element, since its submit event would also reach the form of the service around it.
  const addOnEnter = ({ key, nativeEvent }: KeyboardEvent) => {
    if (key === 'Enter' && !nativeEvent.isComposing) add()
  }
  return (
    <Popover opened={isOpen} onChange={open} position="bottom-start" width={320} trapFocus returnFocus>
      <Popover.Target>
        <Button ref={buttonRef} size="xs" leftSection={<Plus size={14} />} onClick={() => open(!isOpen)}>
          {t('sivu1073', '新增模型')}
        </Button>
      </Popover.Target>
      <Popover.Dropdown>
        <Text c="dimmed" size="xs" mb={12}>
          {t('sivu1965', '填写模型名称并选择分类。')}
        </Text>
        <SegmentedControl
          fullWidth
          mb={12}
          aria-label={t('sivu881', '分类')}
          data={MODEL_CATEGORY_OPTIONS.map(({ value, label }) => ({ value, label: t(...label) }))}
          value={category}
          onChange={setCategory}
        />
        <TextInput
          data-autofocus
          label={t('sivu1075', '模型名称')}
          aria-required
          placeholder={t('sivu1968', '请输入实际请求使用的模型名称')}
          error={problem}
          value={name}
          onChange={(event) => {
            setName(event.currentTarget.value)
            setProblem('')
          }}
          onKeyDown={addOnEnter}
        />
        <Button variant="filled" fullWidth mt={16} onClick={add}>
          {t('sivu1073', '新增模型')}
        </Button>
      </Popover.Dropdown>
    </Popover>
  )
}
