/** Each instance of the plugin has its own jobs on purpose: a cancel that wrongly reaches a newer instance fails. */
module.exports = class Jobs {
  #held = new Map()

  get ids() {
    return [...this.#held.keys()]
  }

  /** Waits until the job is released, or throws when it is cancelled. */
  hold(id) {
    return new Promise((resolve, reject) => this.#held.set(id, { resolve, reject }))
  }

  release(id) {
    this.#held.get(id)?.resolve()
    return this.#held.delete(id)
  }

  cancel(job) {
    const id = typeof job === 'object' ? (job.signalId ?? job.processId ?? job.uuid) : job
    this.#held.get(id)?.reject(new Error('Cancelled'))
    return this.#held.delete(id)
  }

  cancelAll() {
    for (const id of this.ids) this.cancel(id)
  }
}
