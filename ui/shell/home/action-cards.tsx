import { UnstyledButton } from '@mantine/core'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import css from './action-cards.module.css'
import { homeActions } from './home-actions'

export function ActionCards() {
  const t = useText()
  const stores = useStores()
  return (
    <div className={css.cards}>
      {homeActions.map(({ icon: Icon, title, hint, run }) => (
        <UnstyledButton key={title[0]} className={css.card} onClick={() => run(stores)}>
          <Icon size={20} />
          <b>{t(...title)}</b>
          <small>{t(...hint)}</small>
        </UnstyledButton>
      ))}
    </div>
  )
}
