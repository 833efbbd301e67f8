import type { TemplatePlanEntry, TemplatePlanInput, WikiCitation } from '../record'

/** What the pages of a diagnosis are written from. */
export interface LearningPageInput extends Readonly<TemplatePlanInput> {
  /** Computed from the rest when absent. */
  readonly planItems?: readonly TemplatePlanEntry[]
  readonly citations?: readonly WikiCitation[]
  /** What was searched for in the sources. */
  readonly diagnosisQuery?: string
  readonly compiledAt: number
  readonly serviceId?: string
  readonly modelId?: string
}
