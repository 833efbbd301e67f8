// The state of one player page: the media element's state, and what the controls show.
import { clamp } from 'es-toolkit'
import { makeObservable, observableRef, runInAction } from 'mobx'

/** The controls hide this long after the last pointer movement. */
const CONTROLS_IDLE_MS = 2300
const CONTROLS_LEAVE_MS = 700

const STATE_EVENTS = ['loadedmetadata', 'durationchange', 'play', 'pause', 'ended', 'volumechange']

/** "picture" means that only the picture can't be played, while the sound can. */
export type PlaybackFailure = 'missing' | 'format' | 'picture'

export class Playback {
  /**
   * In seconds from the beginning of the recording. Updated by the element's own events, some four times a second; code
   * that needs every frame reads `exactTime`.
   */
  currentTime = 0
  /** 0 while the duration is unknown. */
  duration = 0
  isPlaying = false
  isMuted = false
  volume = 1
  areControlsShown = true
  isTheatre = false
  /** Whether the transcript keeps the spoken cue in view. */
  autoScroll = true
  failure: PlaybackFailure | undefined = undefined

  element: HTMLMediaElement | null = null
  /**
   * The element's time at the beginning of the recording, which isn't 0 for a film that was cut out of a longer one.
   * Undefined until `findStart` has found it.
   */
  startTime: number | undefined = undefined
  #isScrubbing = false
  #hideTimer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    makeObservable(this, {
      currentTime: observableRef,
      duration: observableRef,
      isPlaying: observableRef,
      isMuted: observableRef,
      volume: observableRef,
      areControlsShown: observableRef,
      isTheatre: observableRef,
      autoScroll: observableRef,
      failure: observableRef,
      element: observableRef,
      startTime: observableRef,
    })
  }

  /** Loads the recording. The returned function silences the element and frees its memory. */
  attach(element: HTMLMediaElement, address: string): () => void {
    const listening = new AbortController()
    const on = (name: string, listener: () => void) =>
      element.addEventListener(name, listener, { signal: listening.signal })
    for (const name of STATE_EVENTS) on(name, this.#read)
    on('timeupdate', this.#readTime)
    on('seeked', this.#readTime)
    on('volumechange', this.showControls)
    this.#set({ element, startTime: undefined, failure: undefined })
    element.src = address
    return () => {
      listening.abort()
      clearTimeout(this.#hideTimer)
      this.#set({ element: null, isPlaying: false })
      element.pause()
      element.removeAttribute('src')
      element.load()
    }
  }

  /**
   * Finds the beginning of a recording that the element has loaded. The element can also stand at the first sound of a film
   * that begins in silence, so the host reads the beginning from the file.
   */
  async findStart(readStart: () => Promise<number>) {
    const { element } = this
    if (!element) return
    const place = element.currentTime < element.duration ? element.currentTime : 0
    const startTime = place && (await readStart().catch(() => place))
    if (this.element !== element) return
    this.#set({ startTime })
    // The time may have been set before, as by a quote.
    if (this.currentTime) element.currentTime = startTime + this.currentTime
    this.#read()
  }

  get exactTime(): number {
    if (!this.element || this.startTime === undefined) return this.currentTime
    return Math.max(0, this.element.currentTime - this.startTime)
  }

  seek = (seconds: number) => {
    if (!Number.isFinite(seconds)) return
    this.#isScrubbing = false
    const time = Math.max(0, seconds)
    if (this.element && this.startTime !== undefined) this.element.currentTime = this.startTime + time
    this.#set({ currentTime: time })
    this.showControls()
  }

  seekBy = (seconds: number) => this.seek(this.exactTime + seconds)

  /** Shows the time while the slider is being dragged, without moving the picture. */
  scrub = (seconds: number) => {
    this.#isScrubbing = true
    this.#set({ currentTime: seconds })
    this.showControls()
  }

  togglePlayback = () => {
    this.showControls()
    const { element } = this
    if (!element) return
    if (element.paused)
      element.play().catch(() => {}) // The browser refused to play, or playback was paused again before it began.
    else element.pause()
  }

  setVolume = (volume: number) => {
    if (!this.element) return
    this.element.volume = clamp(volume, 0, 1)
    this.element.muted = this.element.volume === 0
  }

  toggleMute = () => {
    if (this.element) this.element.muted = !this.element.muted
  }

  setTheatre = (isTheatre: boolean) => {
    this.#set({ isTheatre })
    this.showControls()
  }

  setAutoScroll = (autoScroll: boolean) => this.#set({ autoScroll })

  fail = (failure: PlaybackFailure) => this.#set({ failure })

  showControls = () => {
    this.#set({ areControlsShown: true })
    this.#hideControlsAfter(CONTROLS_IDLE_MS)
  }

  hideControlsSoon = () => this.#hideControlsAfter(CONTROLS_LEAVE_MS)

  #hideControlsAfter(delayMs: number) {
    clearTimeout(this.#hideTimer)
    this.#hideTimer = setTimeout(() => this.#set({ areControlsShown: false }), delayMs)
  }

  #read = () => {
    const { element } = this
    if (!element) return
    const duration = element.duration - (this.startTime ?? Number.NaN)
    this.#set({
      duration: Number.isFinite(duration) ? duration : 0,
      isPlaying: !element.paused && !element.ended,
      isMuted: element.muted,
      volume: element.volume,
    })
    this.#readTime()
  }

  #readTime = () => {
    if (this.element && !this.#isScrubbing) this.#set({ currentTime: this.exactTime })
  }

  #set(changes: Partial<Playback>) {
    runInAction(() => Object.assign(this, changes))
  }
}
