import { isRecord } from '../../../base/values'

export const TIME_FIELDS = ['dateModified', 'updateTime', 'updatedAt', 'dateCreated']

/** Returns when a record was last changed, in milliseconds, or 0 when it has no time. Records hold texts or numbers. */
export function changeTimeOf(record: unknown): number {
  const time = isRecord(record) ? TIME_FIELDS.map((field) => record[field]).find(Boolean) : undefined
  return typeof time === 'string' || typeof time === 'number' ? new Date(time).getTime() || 0 : 0
}
