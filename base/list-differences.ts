import { diffArrays } from 'diff'

/** The time that a comparison takes grows with the square of the difference. */
const MAX_DIFFERENT_ENTRIES = 500

/** Returns the parts that were kept, removed and added. Lists with few common entries count as wholly different. */
export const listDifferences = <T>(earlier: T[], present: T[], isSame: (earlier: T, present: T) => boolean) =>
  diffArrays(earlier, present, { comparator: isSame, maxEditLength: MAX_DIFFERENT_ENTRIES }) ?? [
    { removed: true, added: false, value: earlier, count: earlier.length },
    { removed: false, added: true, value: present, count: present.length },
  ]
