// Patches the engine's worker. It then also answers requests for the characters of a page with their positions
// (`text-requests.ts`) and for the data of its annotations (`page-annotations.ts`).
//
// The engine can report glyphs to an "intersector" while it reads the text of a page. After the patch, ours gets every
// glyph with its font. Each replacement must match
// exactly once, so that a new version of the engine makes the build fail instead of giving wrong positions.
import { join } from 'node:path'
import {
  charactersOfBitmapFonts,
  charactersOfSymbolFonts,
  charactersOfVariants,
  endOfDamagedFigures,
  lettersFromFont,
  replaceOnce,
  sizesOfBitmapFonts,
} from '../../../scripts/patches.mjs'

const replacements = [
  // Text within form objects must be reported too.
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
    'return shadow(this, "annotations", Array.isArray(annots) ? annots : []);',
    `const entries = Array.isArray(annots) ? annots : [];
    return shadow(this, "annotations", withoutOwnAnnotations(entries, this, stringToPDFString));`,
  ],
  [
    'this.data.name = dict.has("Name") ? dict.get("Name").name : "Note";',
    'this._setDefaultAppearance({ xref: params.xref, ...noteLook(dict.has("C") ? this.color : null) });',
  ],
  [
    'this.appearance = fakeUnicodeFont.createAppearance(this._contents.str, this.rectangle, this.rotation, fontSize, fontColor, strokeAlpha);',
    `this.appearance = fakeUnicodeFont.createAppearance(this._contents.str, this.rectangle, this.rotation, fontSize, fontColor, strokeAlpha, {
      alignment: params.dict.get("Q"),
      background: params.dict.has("C") ? this.color : null,
      borderWidth: this._noBorderEntries ? 1 : this.borderStyle.width
    });`,
  ],
  [
    'createAppearance(text, rect, rotation, fontSize, bgColor, strokeAlpha) {',
    'createAppearance(text, rect, rotation, fontSize, bgColor, strokeAlpha, look) {',
  ],
  [
    'buffer.push("ET", "Q");\n    const appearance = buffer.join("\\n");\n    const appearanceStreamDict = new Dict(this.xref);',
    `const appearance = (strokeAlpha === 1 ? "" : "/R0 gs ") + drawTextBox({
      ...look,
      text,
      width: w,
      height: h,
      fontSize,
      color: bgColor,
      fontName: this.fontName.name,
      measure: (line) => ctx.measureText(line).width,
      encode: stringToUTF16HexString
    });
    const appearanceStreamDict = new Dict(this.xref);`,
  ],
  // In a damaged document, the pages after a missing one are still there.
  [
    'addPageError(new FormatError("Page dictionary kid reference points to wrong type of object."));\n        break;',
    'addPageError(new FormatError("A page is missing."));\n        queueItem.posInKids++;\n        continue;',
  ],
  // Notes get no element over the page, because it would load an icon for their kind.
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
          return await answer(pdfManager, question, { handler, task });
        } finally {
          finishWorkerTask(task);
        }
      });
    }
    handler.on("GetStructTree", async function ({`,
  ],
]

const imports = [
  ['drawTextBox', 'text-box-look.ts'],
  ['readBitmapFont', '../../../base/pdf/fonts/bitmap-font.ts'],
  ['readLetterVariants', '../../../base/pdf/fonts/letter-variants.ts'],
  ['realSizeOf', '../../../base/pdf/fonts/real-size.ts'],
  ['readSymbolFont', '../../../base/pdf/fonts/symbol-font.ts'],
  ['textRequests', 'text-requests.ts'],
  ['hideOwnAnnotations, noteLook, readPageAnnotations, withoutOwnAnnotations', 'page-annotations.ts'],
]
const toTable = (characters) =>
  `{ forEach: (add) => ${characters}.forEach((character, code) => add(code, character)) }`
const pathOf = (file) => JSON.stringify(join(import.meta.dirname, file))

export function patchWorker(source) {
  const importLines = imports.map(([names, file]) => `import { ${names} } from ${pathOf(file)}\n`)
  return replaceOnce(
    importLines.join('') + source,
    [
      ...replacements,
      ...lettersFromFont,
      ...endOfDamagedFigures,
      ...charactersOfBitmapFonts(toTable),
      ...charactersOfSymbolFonts('const font =', toTable),
      ...sizesOfBitmapFonts,
      ...charactersOfVariants(toTable),
    ],
    "The engine's worker",
  )
}
