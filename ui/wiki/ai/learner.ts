// What every question tells of the learner and the documents.
import { subjectLabels, type WikiRecord } from '../record'
import type { ReadyFile } from '../store/sources'

export const describeSubjects = ({ subjectIds }: WikiRecord) =>
  subjectIds.map((id) => ({ id, label: subjectLabels[id] }))

export const toFileIndex = (files: ReadyFile[]) =>
  files.map(({ fileId, name: fileName }) => ({ fileId, fileName }))

/** Titles are compared without regard to case. */
export const titleKey = (title: string): string => title.trim().toLowerCase()
