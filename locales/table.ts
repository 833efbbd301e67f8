import type { enLocale } from './en'
import type { TableMetadata } from './metadata'

/** The keys of the interface texts. All tables hold the same ones. */
export type TextKey = Exclude<keyof typeof enLocale, '$metadata'>

export type LocaleTable = { $metadata: TableMetadata } & Record<TextKey, string>
