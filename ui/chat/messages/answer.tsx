import { memo, useRef, useState } from 'react'
import { OutsidePicture, useNearness } from '../../kit'
import { MarkdownRenderer } from '../../markdown'
import { splitBlocks } from './blocks'
import { KeptSelection } from './kept-selection'
import css from './messages.module.css'

/**
 * How many blocks at the end of a growing answer are drawn at once. Far more may have arrived while the page was
 * hidden; those are drawn when they come near the view.
 */
const MAX_NEW_BLOCKS = 3

/**
 * The Markdown of an answer. It is not trusted, because the document in question may have told the model what to write.
 */
export const Answer = memo(function Answer({ text }: { text: string }) {
  const blocks = splitBlocks(text)
  const [firstNew] = useState(blocks.length - 1)
  const isNew = (index: number) => index >= Math.max(firstNew, blocks.length - MAX_NEW_BLOCKS)
  return (
    <div className={css.answer}>
      <KeptSelection>
        {blocks.map((block, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: text only grows at its end
          <Block key={index} text={block} isNew={isNew(index)} />
        ))}
      </KeptSelection>
    </div>
  )
})

interface BlockProps {
  text: string
  /** Whether the block is still growing or has just arrived. It is then drawn at once. */
  isNew: boolean
}

/** A part of an answer. It is drawn when it comes near the view, because formulas and tables are slow to draw. */
const Block = memo(function Block({ text, isNew }: BlockProps) {
  const place = useRef<HTMLDivElement>(null)
  const isNear = useNearness(place, isNew)
  return (
    <div ref={place}>
      {isNear ? (
        <MarkdownRenderer source={text} components={components} enableMath sanitize codeBlockActions />
      ) : (
        <p className={css.undrawn}>{text}</p>
      )}
    </div>
  )
})

const components = { img: OutsidePicture }
