import type { TemplatePlanEntry, TemplatePlanInput, WikiCitation } from '../record'

/** The data from which the pages of a diagnosis are written. */
export interface LearningPageInput extends Readonly<TemplatePlanInput> {
  /** Computed from the other fields when absent. */
  readonly planItems?: readonly TemplatePlanEntry[]
  readonly citations?: readonly WikiCitation[]
  /** The query that was used to search the sources. */
  readonly diagnosisQuery?: string
  readonly compiledAt: number
  readonly serviceId?: string
  readonly modelId?: string
}
