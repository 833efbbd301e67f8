import type { ComponentType } from 'react'
import type { WikiPageSection } from '../pages/sections'
import type { EvidenceItem, KnowledgeNode, PracticeItem, WikiPageRecord, WikiSource } from '../record'

export interface PracticeAnswer {
  practiceId: string
  answer: string
}

/** The observable text in answer fields. */
export interface TypedAnswers {
  textOf(item: PracticeItem): string
  type(practiceId: string, text: string): void
}

/** The properties of all page views. Each list contains the records of the whole wiki. */
export interface WikiPageViewProps {
  page: WikiPageRecord
  intro: string
  sections: readonly WikiPageSection[]
  knowledgeNodes: readonly KnowledgeNode[]
  evidenceItems: readonly EvidenceItem[]
  practiceItems: readonly PracticeItem[]
  sources: readonly WikiSource[]
  answers: TypedAnswers
  /** Absent while no service is selected that could grade the answers. */
  onPracticeSubmit?(pageId: string, answers: PracticeAnswer[]): void
  practiceSubmitPending: boolean
}

export type WikiPageView = ComponentType<WikiPageViewProps>
