/*
 * Lets the user add, reorder and delete the saved questions in a dialog. The form and the list do
 * not talk to each other: both call the question store, and the list redraws because it observes
 * that store. Rows are addressed by their index in the current list, for dragging, arrow keys and
 * deletion alike.
 */
import { Textarea } from '@mantine/core'
import { GripVertical, Plus, Trash2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { Dialog, IconButton, toast } from '../../kit'
import css from './questions.module.css'

interface QuestionManagerProps {
  opened: boolean
  onClose(): void
}

export function QuestionManager({ opened, onClose }: QuestionManagerProps) {
  const t = useText()
  return (
    <Dialog title={t('sivu51', '管理深度洞察问题')} width={560} opened={opened} onClose={onClose}>
      <NewQuestion />
      <QuestionList />
    </Dialog>
  )
}

function NewQuestion() {
  const t = useText()
  const { questionStore } = useStores()
  const [text, setText] = useState('')
  // The field is emptied without waiting for the store. `text` still holds what was typed when
  // this render took place, so the question is not lost by that. The store trims it, and the
  // button is disabled for blank text.
  const add = async () => {
    setText('')
    await questionStore.add(text)
    toast.success(t('sivu11', '问题添加成功'))
  }
  return (
    <div className={css.new}>
      <Textarea
        data-autofocus
        rows={2}
        label={t('sivu52', '添加新问题')}
        placeholder={t('sivu53', '输入新问题...')}
        value={text}
        onChange={(event) => setText(event.currentTarget.value)}
      />
      <IconButton label={t('sivu52', '添加新问题')} disabled={!text.trim()} onClick={add}>
        <Plus size={16} />
      </IconButton>
    </div>
  )
}

/** A question is dragged by its handle, or moved by the arrow keys on it. */
const QuestionList = observer(() => {
  const t = useText()
  const { questionStore } = useStores()
  // The index of the row being dragged. It is compared with undefined, because 0 is a valid row.
  // While it is undefined, rows do not accept drops, so things dragged in from elsewhere are
  // refused.
  const [dragged, setDragged] = useState<number>()
  const { questions } = questionStore
  // Targets outside the list are ignored: with five questions, arrow down on index 4 asks for 5
  // and does nothing, and arrow up on index 0 asks for -1.
  const move = (from: number, to: number) => {
    if (to >= 0 && to < questions.length) questionStore.move(from, to)
  }
  const press = (event: KeyboardEvent, index: number) => {
    // Other keys give undefined and keep their usual effect, so Tab and Enter still work on the
    // handle.
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!step) return
    // Otherwise the arrow key would also scroll the list.
    event.preventDefault()
    move(index, index + step)
  }
  // The message waits until the store has finished the change.
  const remove = async (index: number) => {
    await questionStore.remove(index)
    toast.success(t('sivu12', '问题删除成功'))
  }
  return (
    <>
      <h3 className={css.label}>{t('sivu54', '问题列表')}</h3>
      <ul className={css.list}>
        {questions.map(({ id, text }, index) => (
          <li
            key={id}
            data-dragged={index === dragged || undefined}
            onDragOver={(event) => dragged !== undefined && event.preventDefault()}
            onDrop={() => dragged !== undefined && move(dragged, index)}
          >
            <IconButton
              size="sm"
              className={css.grip}
              label={t('sivu2351', '移动问题')}
              draggable
              onDragStart={() => setDragged(index)}
              onDragEnd={() => setDragged(undefined)}
              onKeyDown={(event) => press(event, index)}
            >
              <GripVertical size={14} />
            </IconButton>
            <span title={text}>{text}</span>
            <IconButton
              ignoresDoubleClick
              size="sm"
              color="red"
              label={t('sivu18', '删除')}
              onClick={() => remove(index)}
            >
              <Trash2 size={14} />
            </IconButton>
          </li>
        ))}
      </ul>
    </>
  )
})
