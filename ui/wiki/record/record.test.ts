/*
 * Checks the record functions through the index of the folder, on plain values and without any
 * stored state. The first tests feed malformed or half-typed data to the normalizers and look at
 * what survives; the others cover the distinct page ids of one request and the workflows and
 * outputs inferred from a learner's words.
 */
import { expect, test } from 'vitest'
import {
  buildRequestPageIds,
  inferLearningTargets,
  inferLearningWorkflowId,
  normalizePractice,
  normalizeWiki,
  slugify,
} from '.'

test('a wiki written by anybody loads with sound values, and loads the same again', () => {
  const wiki = normalizeWiki({
    templateId: 'strange',
    subjectIds: ['physics', 'alchemy', 'physics'],
    sources: [{ fileId: 'a', status: 'odd' }, { fileName: 'without id' }, 'no record'],
    knowledgeNodes: [
      { title: 'missing' },
      { masteryScore: 1.7, evidenceCount: '3', wrongCount: {} },
      { masteryScore: -0.2, masteryHistory: [{ timestamp: 300 }, { timestamp: 0 }, { timestamp: 100 }] },
    ],
    evidenceItems: [{ sourceFileId: 'a', confidence: 3, prompt: { text: 'x' } }, { confidence: 'high' }],
    practiceItems: [{ answer: 'no question' }, { prompt: 'q', answer: 7 }],
    artifacts: [{ title: 'of no request' }],
    pages: [
      { title: 'A', updatedAt: 10, lastCompiledAt: 50 },
      { title: 'B', updatedAt: 70 },
      { title: 'C', updatedAt: 50 },
    ],
  })
  expect(wiki).toMatchObject({ templateId: 'learning-diagnosis', subjectIds: ['physics', 'other'] })
  expect(wiki.sources).toMatchObject([{ fileId: 'a', fileName: 'a', status: 'pending' }])
  // The three nodes show the default, the upper limit and the lower limit in turn.
  expect(wiki.knowledgeNodes.map(({ masteryScore }) => masteryScore)).toEqual([0.35, 1, 0])
  expect(wiki.knowledgeNodes[1]).toMatchObject({ evidenceCount: 3, wrongCount: 0 })
  expect(wiki.knowledgeNodes[2]?.masteryHistory.map(({ timestamp }) => timestamp)).toEqual([100, 300])
  expect(wiki.evidenceItems).toMatchObject([{ confidence: 1, prompt: undefined }])
  expect(wiki.practiceItems).toMatchObject([{ prompt: 'q', answer: '7' }])
  expect(wiki.artifacts).toEqual([])
  // A counts by its lastCompiledAt of 50, not its updatedAt of 10. It ties with C and stays ahead
  // of it by input order, while B leads with 70.
  expect(wiki.pages.map(({ title }) => title)).toEqual(['B', 'A', 'C'])
  // Holds because ids and times filled in by the first pass are kept by the second.
  expect(normalizeWiki(wiki)).toEqual(wiki)
  expect(normalizeWiki({ subjectIds: [] }).subjectIds).toEqual(['math'])
})

test('an answer in progress keeps its blanks, and an emptied field stays empty', () => {
  expect(normalizePractice({ draftAnswer: ' x = 3\n' }).draftAnswer).toBe(' x = 3\n')
  expect(normalizePractice({ draftAnswer: '', submittedAnswer: 'old' }).draftAnswer).toBe('')
})

// The long titles differ only after the 48 characters that a slug keeps, and both the Cyrillic and
// the Japanese key shrink to 'review'. Without the counter, four keys would give two ids.
test('pages of one request never replace each other', () => {
  const long = 'the history of the industrial revolution in northern england'
  const ids = buildRequestPageIds('r', [
    `${long} 1-review`,
    `${long} 2-review`,
    'Глава-review',
    'さくら-review',
  ])
  expect(new Set(ids).size).toBe(4)
  expect(ids[1]).toBe(`${ids[0]}-2`)
  expect(slugify('第一章 力学-review')).toBe('第一章-力学-review')
  // Nothing is left of this text, so the slug is a generated id whose value cannot be predicted;
  // only its form is checked.
  expect(slugify('！？')).toMatch(/^[\w-]{8,}$/)
})

test.each([
  ['', 'textbook_deep_review'],
  ['期中 chapter 错题', 'mixed_score_boost'],
  ['整理 Unit 作业', 'exam_diagnosis'],
  ['考前 重点 速记', 'key_points_digest'],
  ['COMMUNITY 试卷', 'mixed_score_boost'],
])('"%s" asks for the workflow %s', (text, workflow) => {
  expect(inferLearningWorkflowId(text)).toBe(workflow)
})

// The order of the outputs is part of the expectation, since toEqual compares lists by position.
test.each([
  ['', []],
  ['章节、小节', ['review_plan', 'section_review']],
  ['整理错题', ['mistake_review', 'diagnosis', 'section_review']],
])('"%s" asks for the outputs %j', (prompt, targets) => {
  expect(inferLearningTargets({ prompt })).toEqual(targets)
})
