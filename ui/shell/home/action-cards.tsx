import { UnstyledButton } from '@mantine/core'
import { useText } from '../../common/texts'
import css from './action-cards.module.css'
import { type HomeActionContext, homeActions } from './home-actions'

export function ActionCards({ context }: { context: HomeActionContext }) {
  const t = useText()
  return (
    <div className={css.cards}>
      {homeActions.map(({ icon: Icon, title, hint, run }) => (
        <UnstyledButton key={title[0]} className={css.card} onClick={() => run(context)}>
          <Icon size={20} />
          <b>{t(...title)}</b>
          <small>{t(...hint)}</small>
        </UnstyledButton>
      ))}
    </div>
  )
}
