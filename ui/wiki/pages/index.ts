// Writes the pages of a wiki as Markdown, and parses that Markdown for the views.
export { buildLearningDiagnosisAnalysisPages } from './analysis-pages'
export type { LearningPageInput } from './page-input'
export { buildGeneratedPageId } from './page-values'
export { buildLearningDiagnosisPracticePage } from './practice-page'
export * from './study-markdown'
