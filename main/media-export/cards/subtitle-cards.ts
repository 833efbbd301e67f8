// The cards of one export. One hidden page lays them all out, and draws those that are not cached.
import type { Image } from '@napi-rs/canvas'
import { interfaceLanguages, toInterfaceLanguage } from '../../../base/interface-languages'
import type { MediaSubtitleRenderProps } from '../../../base/subtitles/types'
import { promiseWithSignal } from '../../../base/timeout'
import { pathExists, readSetting } from '../../host'
import type { HiddenPage, HiddenPages } from '../../platform'
import { cardPath, prepareCardCache, readCard, storeCard } from './card-cache'
import type { CardLayout, CardRequest } from './card-layout'
import type { CardPage } from './card-page'
import pageScript from './card-page.ts?bundled'

export class SubtitleCards {
  #isDisposed = false
  readonly #drawing = new Map<CardLayout, Promise<Image>>()

  private constructor(
    private readonly page: HiddenPage,
    /** By the text of the cue, in the order in which they are needed. */
    private readonly layouts: ReadonlyMap<string, CardLayout>,
  ) {
    void this.#drawAhead()
  }

  static async open(
    hiddenPages: HiddenPages,
    props: MediaSubtitleRenderProps,
    frame: CardRequest['frame'],
    signal: AbortSignal,
  ): Promise<SubtitleCards> {
    const opening = hiddenPages.open('about:blank')
    try {
      await prepareCardCache()
      const page = await promiseWithSignal(opening, signal)
      const texts = [...new Set(props.transcriptItems.map(({ text }) => text))]
      const layouts = await promiseWithSignal(layOutCards(page, texts, props, frame), signal)
      return new SubtitleCards(page, layouts)
    } catch (error) {
      opening.then((page) => page.close()).catch(() => {}) // The page may still be opening.
      throw error
    }
  }

  get all(): CardLayout[] {
    return [...this.layouts.values()]
  }

  layoutOf(text: string): CardLayout | undefined {
    return this.layouts.get(text)
  }

  async load(layout: CardLayout): Promise<Image> {
    return (await readCard(cardPath(layout))) ?? this.#draw(layout)
  }

  /** Doesn't wait for a page that is still drawing. */
  dispose() {
    this.#isDisposed = true
    void this.page.close()
  }

  /** Draws the cards while ffmpeg encodes the film, because drawing is much faster than encoding. */
  async #drawAhead() {
    for (const layout of this.layouts.values()) {
      if (this.#isDisposed) return
      if (await pathExists(cardPath(layout))) continue
      await this.#draw(layout).catch(() => {}) // `load` tries again, and throws the error.
    }
  }

  #draw(layout: CardLayout): Promise<Image> {
    const drawing =
      this.#drawing.get(layout) ??
      this.#drawAndStore(layout).finally(() => {
        this.#drawing.delete(layout)
      })
    this.#drawing.set(layout, drawing)
    return drawing
  }

  async #drawAndStore(layout: CardLayout): Promise<Image> {
    const path = cardPath(layout)
    const png = await callPage(this.page, 'drawCard', layout)
    await storeCard(path, Buffer.from(png, 'base64'))
    const image = await readCard(path)
    if (!image) throw new Error('A subtitle could not be drawn')
    return image
  }
}

async function layOutCards(
  page: HiddenPage,
  texts: string[],
  { subtitleMode, subtitleStyle, translationSubtitleStyle }: MediaSubtitleRenderProps,
  frame: CardRequest['frame'],
): Promise<Map<string, CardLayout>> {
  await page.run(`globalThis.cards = ${pageScript}; undefined`)
  // The window's page has the same language.
  const language = interfaceLanguages[toInterfaceLanguage(readSetting('language'))].tag
  const layouts = await callPage(page, 'layOutCards', {
    texts,
    language,
    frame,
    subtitleMode,
    subtitleStyle,
    translationSubtitleStyle,
  })
  return new Map(
    layouts.flatMap((layout, index) => (layout ? [[texts[index] as string, layout] as const] : [])),
  )
}

const callPage = <Name extends keyof CardPage>(
  page: HiddenPage,
  name: Name,
  argument: Parameters<CardPage[Name]>[0],
) => page.run<ReturnType<CardPage[Name]>>(`cards.${name}(${JSON.stringify(argument)})`)
