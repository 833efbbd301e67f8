// The pages of a wiki as Markdown: writing them from the record, and reading them for the views.
export { buildLearningDiagnosisAnalysisPages } from './analysis-pages'
export type { LearningPageInput } from './page-input'
export { buildGeneratedPageId } from './page-values'
export { buildLearningDiagnosisPracticePage } from './practice-page'
export * from './study-markdown'
