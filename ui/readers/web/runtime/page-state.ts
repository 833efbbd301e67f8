// State that outlasts an action. The script runs anew for each action, so this is stored on the window of the isolated
// world, which the site cannot see and which ends with the document.

interface TranslatedBlock {
  /** Contains the original children of the block, which still have the site's listeners. */
  original: Element
  translated: ChildNode[]
  translatedText: string
  /** What each text of the translation contained when it was inserted. */
  texts: Map<Text, string>
}

interface PageState {
  __sivuLinkObserver?: MutationObserver
  __sivuTranslatedBlocks?: Map<Element, TranslatedBlock>
  __sivuOriginalsObserver?: MutationObserver
  /** The text of each block when it was collected. */
  __sivuCollectedTexts?: WeakMap<Element, string>
}

export const pageState = window as PageState
