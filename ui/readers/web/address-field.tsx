/*
 * Draws a text field with a dropdown of visited addresses. The typed text is kept as a draft
 * beside the address it was typed over, so a new address from the parent replaces it. Enter
 * without a marked option submits the draft, while a chosen option arrives through the combobox;
 * both paths end in `submit`. The parent owns the history and is only told which index to remove.
 */
import { Combobox, Loader, TextInput, useCombobox } from '@mantine/core'
import { X } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useText } from '../../common/texts'
import { Delayed, IconButton, titleWhenCut } from '../../kit'
import css from './link-reader.module.css'

interface AddressFieldProps {
  address: string
  /** Newest first. */
  history: string[]
  isLoading: boolean
  autoFocus: boolean
  onSubmit(address: string): void
  onRemove(historyIndex: number): void
}

/** Shows the address of the page, accepts another one, and offers the recent ones. */
export function AddressField({
  address,
  history,
  isLoading,
  autoFocus,
  onSubmit,
  onRemove,
}: AddressFieldProps) {
  const t = useText()
  // Without the reset, a mark left from the last opening would still decide what Enter does.
  const combobox = useCombobox({ onDropdownClose: () => combobox.resetSelectedOption() })
  // The typed text stays until the page has another address.
  const [draft, setDraft] = useState({ address, text: address })
  // Setting state during rendering makes React render again at once. The new draft holds the
  // current address, so the condition is then false and there is no loop.
  if (draft.address !== address) setDraft({ address, text: address })

  const submit = (text: string) => {
    combobox.closeDropdown()
    onSubmit(text)
  }
  const handleKey = ({ key, shiftKey, nativeEvent }: KeyboardEvent) => {
    // The index is -1 if no option is marked. Options are drawn in the order of `history`, so it
    // is also the history index.
    const marked = combobox.getSelectedOptionIndex()
    // A marked option is left to the combobox, which submits it itself. Enter during composition
    // only confirms the input method's text.
    if (key === 'Enter' && marked < 0 && !nativeEvent.isComposing) submit(draft.text)
    if (key === 'Delete' && shiftKey && marked >= 0) {
      onRemove(marked)
      // The later entries move up after a removal, so a kept mark would point at another address.
      combobox.resetSelectedOption()
    }
  }
  const label = t('sivu774', 'URL地址')
  return (
    <Combobox store={combobox} onOptionSubmit={submit}>
      <Combobox.Target>
        <TextInput
          className={css.address}
          size="xs"
          aria-label={label}
          placeholder={label}
          spellCheck={false}
          autoFocus={autoFocus}
          value={draft.text}
          rightSection={
            isLoading && (
              <Delayed>
                <Loader size={14} />
              </Delayed>
            )
          }
          onChange={({ currentTarget }) => {
            setDraft({ address, text: currentTarget.value })
            // After typing, Enter should submit the new text and not an option marked before.
            combobox.resetSelectedOption()
          }}
          onFocus={({ currentTarget }) => {
            currentTarget.select()
            combobox.openDropdown()
          }}
          onClick={() => combobox.openDropdown()}
          onBlur={() => combobox.closeDropdown()}
          onKeyDown={handleKey}
        />
      </Combobox.Target>
      <Combobox.Dropdown hidden={!history.length}>
        <Combobox.Options aria-label={t('sivu2932', '最近访问')}>
          {history.map((url, index) => (
            <Combobox.Option key={url} value={url} className={css.visit}>
              <span {...titleWhenCut}>{url}</span>
              <IconButton
                size="sm"
                tabIndex={-1}
                label={t('sivu2933', '从历史记录中移除')}
                onClickCapture={(event) => {
                  event.stopPropagation() // Otherwise the row would open its address.
                  // The second click of a double click has a detail of 2 and would hit the entry
                  // that has moved up into this row.
                  if (event.detail < 2) onRemove(index)
                }}
              >
                <X size={14} />
              </IconButton>
            </Combobox.Option>
          ))}
        </Combobox.Options>
      </Combobox.Dropdown>
    </Combobox>
  )
}
