/*
 * Ties a template's id to its texts and its page component, so that the wiki routes pick their
 * page by data. A further template needs a definition and an entry in the map.
 */
import type { ComponentType } from 'react'
import { LEARNING_DIAGNOSIS_TEMPLATE_ID, type WikiRecord } from '../record'
import { LearningDiagnosisWikiPage } from './learning-diagnosis-wiki-page'
import { DEFAULT_WIKI_NAME } from './workbench'

export interface WikiTemplateDefinition {
  templateId: string
  name: string
  description: string
  defaultWikiName: string
  component: ComponentType
}

const learningDiagnosis: WikiTemplateDefinition = {
  templateId: LEARNING_DIAGNOSIS_TEMPLATE_ID,
  name: '个人学习诊断',
  description: '接入学习资料，生成薄弱点诊断和针对训练。',
  defaultWikiName: DEFAULT_WIKI_NAME,
  component: LearningDiagnosisWikiPage,
}

export const wikiTemplateRegistry: ReadonlyMap<string, WikiTemplateDefinition> = new Map([
  [learningDiagnosis.templateId, learningDiagnosis],
])

/**
 * No wiki, no template id and an unknown id all lead to the learning template, so callers can
 * render the component without a check.
 */
export const getWikiTemplateDefinition = (wiki?: Pick<WikiRecord, 'templateId'>): WikiTemplateDefinition =>
  wikiTemplateRegistry.get(wiki?.templateId ?? '') ?? learningDiagnosis
