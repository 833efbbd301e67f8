import { compareStructural } from 'mobx'
import type { AnnotationRecord } from './types'

interface Lists {
  /** As it is now, with what another computer has changed. */
  disk: AnnotationRecord[]
  /** As we knew it. A record that we have not changed since is the very same object in `own`. */
  stored: AnnotationRecord[]
  own: AnnotationRecord[]
}

/** `isStored`: the disk already holds just that. Records without a change stay the same objects. */
export function mergeAnnotations({ disk, stored, own }: Lists) {
  const [theirs, before, ours] = [disk, stored, own].map(byId) as [Index, Index, Index]
  const isChangedHere = (record: AnnotationRecord) => record !== before.get(record.id)

  const added = own.filter((record) => !theirs.has(record.id) && isChangedHere(record))
  const common = disk.flatMap((their) => {
    const known = before.get(their.id)
    const isChangedThere = !known || !compareStructural(known, their)
    const our = ours.get(their.id)
    if (!our) return isChangedThere ? [their] : [] // deleted here
    if (!isChangedThere) return [our]
    return [isChangedHere(our) && our.dateModified >= their.dateModified ? our : their]
  })
  const merged = [...added, ...common]
  const isStored = !added.length && common.length === disk.length && common.every(isOnDisk)
  return { merged, isStored }

  function isOnDisk(record: AnnotationRecord) {
    return record === theirs.get(record.id) || !isChangedHere(record)
  }
}

type Index = Map<string, AnnotationRecord>

const byId = (list: AnnotationRecord[]): Index => new Map(list.map((record) => [record.id, record]))
