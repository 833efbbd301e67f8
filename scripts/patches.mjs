// Fixes faults in packages, until they release a version without them.
import { execFileSync, execSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { root } from './project.mjs'

/**
 * Many programs write a font's table of characters with only some of them. The PDF engine then loses the others, mostly
 * "fi" and "fl". This patch reads them from the font's own encoding.
 */
export const lettersFromFont = [
  [
    '  if (properties.hasIncludedToUnicodeMap) {\n    return;\n  }\n  if (builtInEncoding === properties.defaultEncoding) {',
    '  if (builtInEncoding === properties.defaultEncoding) {',
  ],
  [
    '  for (const charCode in builtInEncoding) {\n    if (properties.hasEncoding) {',
    `  for (const charCode in builtInEncoding) {
    if (properties.hasIncludedToUnicodeMap && properties.toUnicode.has(+charCode)) continue;
    if (properties.hasEncoding) {`,
  ],
]

/**
 * The bitmap fonts of older papers only number their glyphs. The PDF engine takes the numbers for characters, and loses
 * ligatures, Greek letters and signs. After this patch, it asks `readBitmapFont`. `toTable` returns the code that turns a
 * `Map` into the form in which this version of the engine keeps a font's characters.
 */
export const charactersOfBitmapFonts = (toTable) => [
  [
    '    this.extractWidths(dict, descriptor, newProperties);\n',
    `    this.extractWidths(dict, descriptor, newProperties);
    const texFont = isType3Font && readBitmapFont(dict, newProperties);
    if (texFont) {
      fontName = Name.get(texFont.name);
      newProperties.toUnicode.amend(${toTable('texFont.characters')});
    }
`,
  ],
]

/**
 * The PDF engine doesn't know the names of many signs in TeX's fonts for formulas, and takes their codes for characters.
 * After this patch, it asks `readSymbolFont`. `creation` is how the engine's code begins to create a font.
 */
export const charactersOfSymbolFonts = (creation, toTable) => {
  const createFont = `    ${creation} new Font(fontName.name, fontFile, newProperties, this.options);\n`
  const readFont = `    const symbols = readSymbolFont(newProperties, dict);
    if (symbols.size) newProperties.toUnicode.amend(${toTable('symbols')});
`
  return [[createFont, readFont + createFont]]
}

/** The PDF engine has no usual characters for old-style digits and the like. After this patch, `readLetterVariants` has. */
export const charactersOfVariants = (toTable) => [
  [
    `    const newProperties = await this.extractDataStructures(dict, properties);
    this.extractWidths(`,
    `    const newProperties = await this.extractDataStructures(dict, properties);
    const variants = readLetterVariants(newProperties, dict);
    if (variants.size) newProperties.toUnicode.amend(${toTable('variants')});
    this.extractWidths(`,
  ],
]

/**
 * The PDF engine finds blanks by comparing gaps with the font size. Some bitmap fonts have the size 1 and glyphs of many
 * units, so that every small gap became a blank: "sp ecific". After this patch, it asks for the real size.
 */
export const sizesOfBitmapFonts = [
  [
    `      const {
        fontSize
      } = textState;
      textContentItem.trackingSpaceMin`,
    `      const fontSize = textState.fontSize * realSizeOf(textState.font);
      textContentItem.trackingSpaceMin`,
  ],
]

/** After a damaged figure, the PDF engine moves the rest of the page, because it doesn't end the figure. */
export const endOfDamagedFigures = [
  [
    '      initialState,\n      prevRefs: seenRefs\n    });\n',
    `      initialState,
      prevRefs: seenRefs
    }).catch(reason => {
      if (!this.options.ignoreErrors) throw reason;
      warn(\`getOperatorList - ignoring form: "\${reason}".\`);
    });
`,
  ],
]

/**
 * The PDF engine orders each piece of a line with Arabic or Hebrew by itself, but not the pieces of the line. This patch
 * returns the pieces as they lie on the page, and the host orders the lines.
 */
const unorderedText = [
  [
    'const bidiResult = bidi(text, -1, textChunk.vertical);',
    'const bidiResult = { str: text, dir: textChunk.vertical ? "ttb" : "ltr" };',
  ],
  // One glyph can stand for several letters, of which the first is on the right.
  [
    'textChunk.str.push(glyphUnicode);',
    'textChunk.str.push(/[\\u0590-\\u08ff]/.test(glyphUnicode) ? [...glyphUnicode].reverse().join("") : glyphUnicode);',
  ],
]

const hostEngine = 'node_modules/pdfjs-host/legacy/build/pdf.worker.mjs'
const fontModules = 'base/pdf/fonts'
const toHostTable = (characters) => `Object.fromEntries(${characters})`

/** Adds an import to the host's engine, before one of its classes. */
const importInto = (place, name, module) => [
  `class ${place} {`,
  `import { ${name} } from "./${module}.mjs";\nclass ${place} {`,
]

const patches = [
  ...lettersFromFont,
  ...endOfDamagedFigures,
  ...unorderedText,
  importInto('ToUnicodeMap', 'readBitmapFont', 'bitmap-font'),
  ...charactersOfBitmapFonts(toHostTable),
  importInto('IdentityToUnicodeMap', 'readSymbolFont', 'symbol-font'),
  ...charactersOfSymbolFonts('return', toHostTable),
  importInto('CMapFactory', 'realSizeOf', 'real-size'),
  ...sizesOfBitmapFonts,
  importInto('BinaryCMapReader', 'readLetterVariants', 'letter-variants'),
  ...charactersOfVariants(toHostTable),
]

/** Starts from the engine as it was published, because a patch may have changed since the last time. */
export function patchPackages() {
  for (const name of ['bitmap-font', 'symbol-font', 'real-size', 'letter-variants']) bundleForHostEngine(name)
  replaceFile(join(root, hostEngine), replaceOnce(publishedEngine(), patches, hostEngine))
}

/** A copy of the published file lies beside the patched one, and npm deletes both together. */
function publishedEngine() {
  const path = join(root, hostEngine)
  const copy = `${path}.published`
  if (!existsSync(copy)) {
    const installed = readFileSync(path, 'utf8')
    replaceFile(copy, isPublished(installed) ? installed : downloadEngine())
  }
  return readFileSync(copy, 'utf8')
}

/** Earlier versions of this script kept no copy. The published engine imports nothing. */
const isPublished = (source) =>
  !/^import /m.test(source) && patches.every(([published]) => source.includes(published))

/** A lock file makes npm take the package from its cache, so that this works without a network. */
function downloadEngine() {
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const { optionalDependencies, ...engine } = packages['node_modules/pdfjs-host']
  const project = { dependencies: { 'pdfjs-host': packages[''].dependencies['pdfjs-host'] } }
  const lock = { lockfileVersion: 3, packages: { '': project, 'node_modules/pdfjs-host': engine } }
  const folder = mkdtempSync(join(tmpdir(), 'sivu-engine-'))
  try {
    writeFileSync(join(folder, 'package.json'), JSON.stringify(project))
    writeFileSync(join(folder, 'package-lock.json'), JSON.stringify(lock))
    execSync('npm ci --prefer-offline --ignore-scripts --loglevel=error', { cwd: folder })
    return readFileSync(join(folder, hostEngine), 'utf8')
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Puts a module of ours beside the host's engine, as JavaScript. */
function bundleForHostEngine(name) {
  const path = join(root, dirname(hostEngine), `${name}.mjs`)
  const bundler = join(root, 'node_modules/rolldown/bin/cli.mjs')
  execFileSync(process.execPath, [bundler, `${fontModules}/${name}.ts`, '--file', `${path}.tmp`], {
    cwd: root,
  })
  renameSync(`${path}.tmp`, path)
}

function replaceFile(path, content) {
  writeFileSync(`${path}.tmp`, content)
  renameSync(`${path}.tmp`, path)
}

/**
 * Each place must be there exactly once, so that another version of the package stops the build instead of going wrong.
 */
export function replaceOnce(source, replacements, name) {
  return replacements.reduce((patched, [old, changed]) => {
    const places = patched.split(old).length - 1
    if (places !== 1) throw new Error(`${name} has ${places} places instead of 1 for: ${old}`)
    return patched.replace(old, () => changed)
  }, source)
}
