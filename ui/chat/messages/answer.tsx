import { memo, useRef, useState } from 'react'
import { OutsidePicture, useNearness } from '../../kit'
import { MarkdownRenderer } from '../../markdown'
import { splitBlocks } from './blocks'
import { KeptSelection } from './kept-selection'
import css from './messages.module.css'

/** In a frame. After a pause, for instance behind another page, there may be far more. */
const MOST_NEW = 3

/** The Markdown of a service, which may have been told what to write by the document it was asked about. */
export const Answer = memo(function Answer({ text }: { text: string }) {
  const blocks = splitBlocks(text)
  const [firstNew] = useState(blocks.length - 1)
  const isNew = (index: number) => index >= Math.max(firstNew, blocks.length - MOST_NEW)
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
  /** It grows, or has come while one looked on. */
  isNew: boolean
}

/** Formulas and tables take their time, so it is drawn when it comes near the view. */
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
