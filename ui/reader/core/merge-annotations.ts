import { compareStructural } from 'mobx'
import type { AnnotationRecord } from '../../../base/pdf/types'

interface Lists {
  /** As it is now, with what another computer or program has changed. */
  disk: AnnotationRecord[]
  /** As we knew it. A record that we have not changed since is the very same object in `own`. */
  stored: AnnotationRecord[]
  own: AnnotationRecord[]
}

/** `known` is the list on the disk. In both lists, records without a change stay the same objects. */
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
    if (!our) return isChanged(their) ? [their] : [] // deleted here
    if (!isChanged(their)) return [our]
    return [isChanged(our) && our.dateModified >= their.dateModified ? our : their]
  })
  return { merged: [...added, ...common], known }
}

type Index = Map<string, AnnotationRecord>

const byId = (list: AnnotationRecord[]): Index => new Map(list.map((record) => [record.id, record]))

/** Fields without a value do not reach the disk. Taken for a change, that would bring back what was deleted here. */
const isStoredAs = (record: AnnotationRecord, stored: AnnotationRecord) =>
  compareStructural(record, stored) || compareStructural(JSON.parse(JSON.stringify(record)), stored)
