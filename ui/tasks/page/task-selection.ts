import { makeAutoObservable, observable } from 'mobx'

/** The tasks that are ticked in batch mode, across all tabs. */
export class TaskSelection {
  readonly batchIds = observable.set<string>()
  /** True after "Select all", until the selection is cleared. */
  isAll = false

  constructor() {
    makeAutoObservable(this, { batchIds: false })
  }

  toggle(batchId: string) {
    if (!this.batchIds.delete(batchId)) this.batchIds.add(batchId)
  }

  selectAll(batchIds: string[]) {
    this.batchIds.replace(batchIds)
    this.isAll = true
  }

  clear() {
    this.batchIds.clear()
    this.isAll = false
  }
}
