// The steps of a learner, as functions that run in the window. `putChatTools` installs `bench` there first.

declare const bench: {
  find(selector: string, text?: string): Promise<HTMLElement>
  painted(): Promise<void>
}

export async function openWiki() {
  ;(await bench.find('nav [role="link"]', 'Wiki')).click()
  await bench.find('[role="toolbar"] input')
}

/** Returns the milliseconds from the click on the page's title until all selectors match something on the screen. */
export async function openPage(title: string, selectors: string): Promise<number> {
  const chooser = (await bench.find('[role="toolbar"] input')) as HTMLInputElement
  chooser.focus()
  chooser.click()
  const option = await bench.find('[role="option"]', title)
  const clicked = performance.now()
  option.click()
  for (;;) {
    await bench.painted()
    const isShown = [...document.querySelectorAll('h1')].some(({ textContent }) => textContent === title)
    if (isShown && selectors.split(', ').every((selector) => document.querySelector(selector)))
      return performance.now() - clicked
  }
}

/** Returns the milliseconds from the start of the bare page until its charts are drawn. */
export async function awaitCharts(): Promise<number> {
  while (!('drawnAt' in window)) await new Promise(requestAnimationFrame)
  return Number(window.drawnAt)
}

export async function focusAnswer() {
  ;(await bench.find('textarea[aria-label$="训练 1"]')).focus()
}

export async function useSourcePicker() {
  const until = async (isDone: () => unknown) => {
    const started = performance.now()
    do await bench.painted()
    while (!isDone())
    return performance.now() - started
  }
  const rows = () => document.querySelectorAll('[role="dialog"] [role="checkbox"]')
  const frame = await until(() => true)
  ;(await bench.find('button', '选择资料')).click()
  const opening = await until(() => rows().length)
  const field = (await bench.find('[role="dialog"] input')) as HTMLInputElement
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, '4999')
  field.dispatchEvent(new Event('input', { bubbles: true }))
  const filtering = await until(() => rows().length === 1)
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, '')
  field.dispatchEvent(new Event('input', { bubbles: true }))
  ;(await bench.find('[role="dialog"] button', '关闭')).click()
  while (document.querySelector('[role="dialog"]')) await bench.painted()
  return { frame, opening, filtering }
}
