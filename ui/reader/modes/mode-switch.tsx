import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import { ReadingModeTabsComponent } from '../../translation'
import css from './modes.module.css'
import type { PageTranslation } from './page-translation'

export const ModeSwitch = observer(({ translation }: { translation: PageTranslation }) => {
  const id = useId()
  if (!translation.selection) return null
  return (
    <div id={id} className={css.modeSwitch}>
      {/* Tab leads to the selected mode. In a group of the reader the modes would lose their arrow keys. */}
      <div data-tabstop="1" data-proxy={`#${CSS.escape(id)} input:checked`} />
      <ReadingModeTabsComponent
        className="reading-mode-tabs"
        currentMode={translation.selection.mode}
        onModeChange={(mode) => translation.handleReadingModeChange(mode)}
      />
    </div>
  )
})
