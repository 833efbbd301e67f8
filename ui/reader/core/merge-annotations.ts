import { compareStructural } from 'mobx'
import type { AnnotationRecord } from '../../../base/pdf/types'

interface Lists {
  /** The list on the disk now, with the changes of other computers and programs. */
  disk: AnnotationRecord[]
  /**
   * The list on the disk as it was last read or written. Records that were not changed here since then are the same
   * objects in `own`.
   */
  stored: AnnotationRecord[]
  own: AnnotationRecord[]
}

/**
 * Merges the lists by id. `known` is the list on the disk. In both returned lists, unchanged records are the same objects
 * as before. A record that was changed on both sides stays as it is here, and in `known` as it was before: the host merges
 * its comments and other fields when the next write names `known` as the version that was changed.
 */
export function mergeAnnotations({ disk, stored, own }: Lists) {
  const [before, ours] = [stored, own].map(byId) as [Index, Index]
  const isChanged = (record: AnnotationRecord) => record !== before.get(record.id)
  const known = disk.map((record) => {
    const earlier = before.get(record.id)
    return earlier && isStoredAs(earlier, record) ? earlier : record
  })
  const theirs = byId(known)

  const added = own.filter((record) => !theirs.has(record.id) && isChanged(record))
  const common = known.flatMap((their) => {
    const our = ours.get(their.id)
    if (!our) return isChanged(their) ? [their] : [] // The record was deleted here.
    return [isChanged(our) ? our : their]
  })
  const conflicts = known.filter((their) => {
    const our = ours.get(their.id)
    return our && isChanged(our) && isChanged(their)
  })
  return {
    merged: [...added, ...common],
    known: known.flatMap((their) => (conflicts.includes(their) ? (before.get(their.id) ?? []) : their)),
    hasConflicts: conflicts.length > 0,
  }
}

type Index = Map<string, AnnotationRecord>

const byId = (list: AnnotationRecord[]): Index => new Map(list.map((record) => [record.id, record]))

/**
 * JSON leaves out fields without a value. Taken for a change from elsewhere, that would restore records that were
 * deleted here.
 */
const isStoredAs = (record: AnnotationRecord, stored: AnnotationRecord) =>
  compareStructural(record, stored) || compareStructural(JSON.parse(JSON.stringify(record)), stored)
