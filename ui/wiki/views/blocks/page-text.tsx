import { OutsidePicture } from '../../../kit'
import { MarkdownRenderer } from '../../../markdown'

const components = { img: OutsidePicture }

/** Renders Markdown that a model or the learner wrote. */
export const PageText = ({ text }: { text: string }) => (
  <MarkdownRenderer source={text} components={components} enableMath sanitize codeBlockActions />
)
