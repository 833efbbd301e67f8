/** The content of a page, or of a question's documents. "source-content.json" stores its fields in this order. */
export interface WebsiteContent {
  /** The address that the user has entered. */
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
