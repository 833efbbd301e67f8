/** The text of a page, or of a question's documents. `source-content.json` holds it with its keys in this order. */
export interface WebsiteContent {
  /** As it was given. */
  url: string
  title: string
  description: string
  text: string
  headings: string[]
  paragraphs: string[]
  bullets: string[]
  quotes: string[]
  imageUrls: string[]
  /** When the fetch began. */
  fetchedAt: string
  fetchError?: string
}
