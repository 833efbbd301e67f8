// Teaches the engine's worker to tell where each character of a page lies (`text-requests.ts`), and what the document
// says of its annotations (`page-annotations.ts`).
//
// The engine can report glyphs to an "intersector" while it reads a page's text. Ours gets every glyph with its font, the
// ends of the text items, and the order that right-to-left text is put into. Each replacement must fit exactly once, so
// that another version of the engine stops the build instead of giving wrong places.
import { join } from 'node:path'
import { lettersFromFont, replaceOnce } from '../../../scripts/patches.mjs'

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
    'return shadow(this, "annotations", Array.isArray(annots) ? annots : []);',
    `const entries = Array.isArray(annots) ? annots : [];
    return shadow(this, "annotations", withoutOwnAnnotations(entries, this, stringToPDFString));`,
  ],
  [
    'this.data.name = dict.has("Name") ? dict.get("Name").name : "Note";',
    'this._setDefaultAppearance({ xref: params.xref, ...noteLook(dict.has("C") ? this.color : null) });',
  ],
  // Nor do notes get an element over the page, which would ask for the icon of their kind.
  ['if (this.data.hasAppearance) {', 'this.data.noHTML = true;\n    if (this.data.hasAppearance) {'],
  [
    '    handler.on("GetStructTree", async function ({',
    `    handler.on("HideOwnAnnotations", hideOwnAnnotations);
    handler.on("GetPageAnnotations", async ({ pageIndex }) =>
      readPageAnnotations(await pdfManager.getPage(pageIndex), stringToPDFString));
    for (const [name, answer] of Object.entries(textRequests)) {
      handler.on(name, async (question) => {
        const task = new WorkerTask(name + ": page " + question.pageIndex);
        startWorkerTask(task);
        try {
          return await answer(pdfManager, question, { handler, task }, bidi);
        } finally {
          finishWorkerTask(task);
        }
      });
    }
    handler.on("GetStructTree", async function ({`,
  ],
]

const imports = [
  ['noteReversal, textRequests', 'text-requests.ts'],
  ['hideOwnAnnotations, noteLook, readPageAnnotations, withoutOwnAnnotations', 'page-annotations.ts'],
]
const pathOf = (file) => JSON.stringify(join(import.meta.dirname, file))

export function patchWorker(source) {
  const importLines = imports.map(([names, file]) => `import { ${names} } from ${pathOf(file)}\n`)
  return replaceOnce(
    importLines.join('') + source,
    [...replacements, ...lettersFromFont],
    "The engine's worker",
  )
}
