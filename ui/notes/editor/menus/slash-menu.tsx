/*
 * Draws the offered commands as a list beside the slash and keeps it inside the window. The
 * trigger, the commands and the chosen index come from the shared SlashCommands object, whose
 * changes render the list again. Keys are handled there, so only a mouse press goes back from
 * here, through run.
 */
import { Portal } from '@mantine/core'
import type { Editor } from '@tiptap/core'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import type { SlashCommands } from './slash-commands'
import css from './slash-menu.module.css'

const MARGIN_PX = 8

/** The focus stays in the text, so that the user can keep typing. */
export const SlashCommandMenu = observer(
  ({ editor, commands }: { editor: Editor; commands: SlashCommands }) => {
    const { trigger, offered, chosen } = commands
    const box = useRef<HTMLDivElement>(null)
    const place = trigger?.place
    // Without a dependency list this measures after each render, because filtering changes the
    // height.
    useLayoutEffect(() => {
      const { current } = box
      if (!current || !place) return
      const { offsetHeight: height, offsetWidth: width } = current
      // With a bottom of 700, a list 200 high and a window of 800, 908 is too much, so the list
      // goes above.
      const isBelow = place.bottom + height + MARGIN_PX < window.innerHeight
      current.style.top = `${isBelow ? place.bottom + 4 : Math.max(MARGIN_PX, place.top - height - 4)}px`
      current.style.left = `${Math.max(MARGIN_PX, Math.min(place.left, window.innerWidth - width - MARGIN_PX))}px`
    })
    useLayoutEffect(() => {
      // An index of -1 finds no child, and nothing scrolls.
      box.current?.children[chosen]?.scrollIntoView({ block: 'nearest' })
    }, [chosen])
    return (
      <Portal>
        <div ref={box} className={css.menu} role="listbox" hidden={!offered.length}>
          {offered.map((command, index) => (
            <div
              key={command.word}
              className={css.entry}
              role="option"
              tabIndex={-1}
              aria-selected={index === chosen}
              onMouseDown={(event) => {
                event.preventDefault()
                commands.run(editor, command)
              }}
            >
              <command.icon size={16} />
              {command.name()}
            </div>
          ))}
        </div>
      </Portal>
    )
  },
)
