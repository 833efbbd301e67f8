// The facts about the learner and the documents that every question includes.
import { subjectLabels, type WikiRecord } from '../record'
import type { ReadyFile } from '../store/sources'

export const describeSubjects = ({ subjectIds }: WikiRecord) =>
  subjectIds.map((id) => ({ id, label: subjectLabels[id] }))

export const toFileIndex = (files: ReadyFile[]) =>
  files.map(({ fileId, name: fileName }) => ({ fileId, fileName }))

/** Returns a key for comparing titles without regard to case. */
export const titleKey = (title: string): string => title.trim().toLowerCase()
