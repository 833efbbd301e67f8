import { records, text, texts } from '../asking'

/** The phases of a plan, as a model returns them. */
export const phases = records({ title: text, goal: text, focus: text, tasks: texts, output: text })
