// A plugin for tests, with every operation that the host calls. These fields, in a job's options or in the plugin's settings,
// change what a job does after it has reported progress:
//
//   hold            waits for a cancel or for `release`
//   fail            throws an error with that text
//   only            limits `hold` and `fail` to the job with that text
//   ignoresCancel   the plugin doesn't react to `cancelProcess`. Only in the settings.
const { spawn } = require('node:child_process')
const { randomUUID } = require('node:crypto')
const { once } = require('node:events')
const { appendFileSync, copyFileSync, existsSync, mkdirSync, readdirSync, writeFileSync } = require('node:fs')
const { createServer } = require('node:net')
const { basename, dirname, join } = require('node:path')
const Jobs = require('./jobs.js')
const version = require('./version.js')

class Probe {
  #id = randomUUID()
  #jobs = new Jobs()
  #children = []
  #server
  #context

  constructor(context) {
    this.#context = context
  }

  // For `exec`

  plainValue = 'no method'

  nothing() {}

  describe() {
    const settings = Object.entries(this.#context).filter(
      ([, value]) => typeof value !== 'function' && typeof value !== 'object',
    )
    return { version, instanceId: this.#id, jobs: this.#jobs.ids, context: Object.fromEntries(settings) }
  }

  echo({ agent, httpAgent, ...options }) {
    return { ...options, hasAgent: Boolean(agent && httpAgent) }
  }

  emit({ type, data }) {
    this.#context.eventEmitter(type, data)
  }

  /** Calls a function of the context by its name. */
  callContext({ name, args = [] }) {
    return this.#context[name](...args)
  }

  async work(options) {
    await this.#run(options.signalId, options)
    return 'done'
  }

  release({ signalId }) {
    return this.#jobs.release(signalId)
  }

  returnFunction() {
    return { callback() {} }
  }

  throwInTimer() {
    setTimeout(() => {
      throw new Error('The probe threw in a timer')
    })
  }

  /** Returns the process id of a child that runs until it is killed. */
  startChild() {
    const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'], { stdio: 'ignore' })
    this.#children.push(child)
    return child.pid
  }

  // Models and the service

  modelLists() {
    const folder = this.#context.getWhisperModelPath()
    const names = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.bin')) : []
    return { models: names.map((id) => ({ id, name: id, status: 'downloaded' })) }
  }

  async startService() {
    this.#server = createServer((socket) => socket.end(version)).listen(0, '127.0.0.1')
    await once(this.#server, 'listening')
    return { success: true, port: this.#server.address().port }
  }

  stopService() {
    this.#server?.close()
    this.#server = undefined
  }

  checkService() {
    return Boolean(this.#server)
  }

  // Jobs

  /** Translates a document when the options name an output folder, else a text. */
  async translate(options) {
    const { signalId, outputPath, onProgress, onChunk } = options
    if (!outputPath) {
      const outputs = options.inputs.map(({ text }) => text.toUpperCase())
      for (const output of outputs) onChunk?.(output)
      await this.#run(signalId, options)
      return outputs
    }
    onProgress?.({ percentage: 50 })
    await this.#run(signalId, options)
    mkdirSync(outputPath, { recursive: true })
    const [dualPath, monoPath] = ['dual.pdf', 'mono.pdf'].map((name) => join(outputPath, name))
    for (const path of [dualPath, monoPath]) copyFileSync(options.filePath ?? options.inputPath, path)
    return { dualPath, monoPath }
  }

  async convert(options) {
    const { signalId, inputFiles, outputDir, onProgress } = options
    onProgress?.({ statusCode: 2, progress: 50 })
    await this.#run(signalId, options)
    mkdirSync(outputDir, { recursive: true })
    const mdPath = join(outputDir, 'full.md')
    writeFileSync(mdPath, `# ${basename(inputFiles[0])}\n`)
    return { success: true, mdPath }
  }

  async chat(options) {
    options.onChunk?.('You asked: ')
    try {
      await this.#run(options.signalId, options)
    } catch (error) {
      if (error.message === 'Cancelled') return 'aborted'
      throw error
    }
    options.onChunk?.(options.query)
    return `You asked: ${options.query}`
  }

  /** Writes one second of a tone; the voice "sine-300" has 300 hertz. Appends each text to "spoken.txt". */
  async synthesize(options) {
    options.onProgress?.({ stage: 'processing', message: 50 })
    mkdirSync(this.#context.pluginDataDir, { recursive: true })
    appendFileSync(join(this.#context.pluginDataDir, 'spoken.txt'), `${options.text}\n`)
    await this.#run(options.signalId, options)
    const path =
      options.outputPath ??
      join(this.#context.pluginDataDir, `${randomUUID()}.${options.fileFormat ?? 'wav'}`)
    mkdirSync(dirname(path), { recursive: true })
    const [, hertz = 440] = /(\d+)$/.exec(options.voice) ?? []
    const tone = `sine=frequency=${hertz}:duration=1:sample_rate=24000`
    await this.#context.ffmpeg.run(['-y', '-f', 'lavfi', '-i', tone, path])
    return path
  }

  /** Sends the segment "One" while it works, and returns "One" and "Two", or nothing with `findsNoSpeech`. */
  async transcript(options) {
    const { uuid } = options
    const [one, two] = ['One', 'Two'].map((text, start) => ({ start, end: start + 1, text }))
    this.#context.eventEmitter('transcriptProgress', { uuid, progress: 40 })
    this.#context.eventEmitter('segment', { uuid, segment: one })
    await this.#run(uuid, options)
    return { transcription: this.#context.findsNoSpeech ? [] : [one, two] }
  }

  analyze(options) {
    return { url: options.url, title: 'A probe video', localFilename: 'A probe video' }
  }

  async downloadVideo(options) {
    const { uuid, destination, filename } = options
    this.#context.eventEmitter('download:progress', { uuid, percentage: 50 })
    await this.#run(uuid, options)
    mkdirSync(destination, { recursive: true })
    const path = join(destination, `${filename}.mp4`)
    await this.#context.ffmpeg.run(['-y', '-f', 'lavfi', '-i', 'color=size=64x64:duration=1', path])
    return { success: true, path }
  }

  downloadSubtitle({ outputPath }) {
    mkdirSync(outputPath, { recursive: true })
    const path = join(outputPath, 'subtitle.srt')
    writeFileSync(path, '1\n00:00:00,000 --> 00:00:01,000\nHello\n')
    return { success: true, path, title: 'A probe video', pureTexts: 'Hello' }
  }

  // Cancelling

  cancelRequest(typeOrId, id = typeOrId) {
    return this.#jobs.cancel(id)
  }

  cancelProcess(job) {
    if (this.#context.ignoresCancel) return false
    return this.#jobs.cancel(job)
  }

  cancel(job) {
    return this.#jobs.cancel(job)
  }

  cancelAllRequests() {
    this.#jobs.cancelAll()
    if (this.#context.hangOnCancel) return new Promise(() => {})
  }

  cancelAllProcesses() {
    for (const child of this.#children.splice(0)) child.kill('SIGKILL')
  }

  async #run(id, options) {
    const { hold, fail, only } = { ...this.#context, ...options }
    if (only && only !== options.text) return
    if (hold) await this.#jobs.hold(id)
    if (fail) throw new Error(fail)
  }
}

exports.getInstance = async (context) => {
  if (context.failToStart) throw new Error(context.failToStart)
  return new Probe(context)
}
