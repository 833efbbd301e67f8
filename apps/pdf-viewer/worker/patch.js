// Teaches the engine's worker to tell where each character of a page lies; `page-characters.ts` answers for it.
//
// The engine can report glyphs to an "intersector" while it reads a page's text. Ours gets every glyph with its font, the
// ends of the text items, and the order that right-to-left text is put into. Each replacement must fit exactly once, so
// that another version of the engine stops the build instead of giving wrong places.
import { join } from 'node:path'

const replacements = [
  // Text within form objects is reported as well.
  [
    'keepWhiteSpace,\n                prevRefs: seenRefs\n',
    'keepWhiteSpace,\n                prevRefs: seenRefs,\n                intersector\n',
  ],
  [
    'addGlyph(getCurrentTextTransform(), scaledDim, 0, glyph.unicode)',
    'addGlyph(getCurrentTextTransform(), scaledDim, 0, glyph.unicode, textState)',
  ],
  [
    'addGlyph(getCurrentTextTransform(), 0, scaledDim, glyph.unicode)',
    'addGlyph(getCurrentTextTransform(), 0, scaledDim, glyph.unicode, textState)',
  ],
  // This blank belongs before the glyph that has just been reported.
  [
    'textChunk.str.push(" ");\n          intersector?.addExtraChar(" ");',
    'textChunk.str.push(" ");\n          intersector?.addExtraChar(" ", true);',
  ],
  [
    'textContent.items.push(runBidiTransform(textContentItem));',
    'intersector?.endItem?.(textContentItem.vertical);\n      textContent.items.push(runBidiTransform(textContentItem));',
  ],
  ['reverseValues(chars, start, i);', 'reverseValues(chars, start, i);\n          noteReversal(start, i);'],
  [
    'reverseValues(chars, start, levels.length);',
    'reverseValues(chars, start, levels.length);\n      noteReversal(start, levels.length);',
  ],
  [
    '    handler.on("GetStructTree", async function ({',
    `    for (const [name, read] of Object.entries({ GetPageCharacters: readPageCharacters, GetPageText: readPageText })) {
      handler.on(name, async ({ pageIndex }) => {
        const task = new WorkerTask(name + ": page " + pageIndex);
        startWorkerTask(task);
        try {
          return await read(pdfManager, pageIndex, { handler, task }, bidi);
        } finally {
          finishWorkerTask(task);
        }
      });
    }
    handler.on("GetStructTree", async function ({`,
  ],
]

export function patchWorker(source) {
  const module = JSON.stringify(join(import.meta.dirname, 'page-characters.ts'))
  let patched = `import { noteReversal, readPageCharacters, readPageText } from ${module}\n${source}`
  for (const [old, changed] of replacements) {
    const places = patched.split(old).length - 1
    if (places !== 1) throw new Error(`The engine's worker has ${places} places instead of 1 for: ${old}`)
    patched = patched.replace(old, () => changed)
  }
  return patched
}
