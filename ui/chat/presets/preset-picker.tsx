/*
 * Shows the preset of normal mode as a chip that can be cleared, and opens a dialog for choosing
 * another. Everything shown derives from the shared preset choice, so a change made elsewhere
 * appears here too. A selection in the dialog is stored first, then the dialog closes and the
 * parent is told.
 */
import { Button, CloseButton, Tooltip } from '@mantine/core'
import { Sparkles } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { Dialog, Page } from '../../kit'
import { presetPage } from '../../plugins'
import css from './preset-picker.module.css'

/** Shows the chosen preset, and opens the dialog with all presets. */
export const PresetPicker = observer(({ onChosen }: { onChosen(): void }) => {
  const t = useText()
  const { presetChoice } = useStores()
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  // Undefined without a choice, before the presets are loaded, or if the stored id is that of
  // agent mode. The chip then shows the general title and has no button to clear it.
  const preset = presetChoice.presetFor('service')
  const title = t('sivu24', '选择提示词')
  // The load need not finish before connecting, because the reaction ignores a missing preset
  // until the presets are loaded. The returned function ends the reaction on unmount.
  useEffect(() => {
    presetChoice.load()
    return presetChoice.connect()
  }, [presetChoice])
  return (
    <span className={css.chip}>
      <Tooltip label={preset ? t('sivu25', '查看当前提示词') : title}>
        <Button
          ref={button}
          size="xs"
          leftSection={<Sparkles size={14} />}
          data-chosen={preset && true}
          onClick={() => setOpen(true)}
        >
          <span className={css.name}>{preset?.name ?? title}</span>
        </Button>
      </Tooltip>
      {preset && (
        <CloseButton
          className={css.clear}
          size={16}
          radius="xl"
          aria-label={`${t('sivu504', '清除')} ${preset.name}`}
          onClick={() => {
            presetChoice.choose()
            button.current?.focus() // the button to clear the choice is removed
          }}
        />
      )}
      <Dialog
        title={title}
        width="clamp(720px, 60vw, 1200px)"
        height="80vh"
        opened={isOpen}
        onClose={() => setOpen(false)}
      >
        <Page
          code={presetPage}
          initialAgent={preset?.id}
          onSelectAgent={(chosen) => {
            // Choosing the preset of agent mode stores no choice, yet the dialog still closes and
            // `onChosen` still runs.
            presetChoice.choose(chosen)
            setOpen(false)
            onChosen()
          }}
        />
      </Dialog>
    </span>
  )
})
