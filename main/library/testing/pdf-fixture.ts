import { writeFileSync } from 'node:fs'

export interface PdfFixture {
  /** The drawing operators of each page; `/F1` is a Latin font, `/F2` a Chinese one that the file doesn't hold. */
  pages: string[]
  /** Entries of the information dictionary, as PDF source. */
  info?: string
  /** Entries of the trailer. */
  trailer?: string
}

/** Writes a small PDF like those of other programs. */
export function makePdf(path: string, { pages, info = '', trailer = '' }: PdfFixture) {
  const pageNumbers = pages.map((_, index) => 7 + index * 2)
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pageNumbers.map((number) => `${number} 0 R`).join(' ')}] >>`,
    `<< ${info} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong /Encoding /GBK-EUC-H /DescendantFonts [6 0 R] >>',
    `<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong
      /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >>
      /FontDescriptor << /Type /FontDescriptor /FontName /STSong /Flags 4 /FontBBox [0 0 1000 1000]
      /ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 700 /StemV 80 >> >>`,
    ...pages.flatMap((content, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 300 200] /Contents ${8 + index * 2} 0 R
        /Resources << /Font << /F1 4 0 R /F2 5 0 R >> >> >>`,
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]),
  ]
  writeFileSync(path, toPdf(objects, `/Info 3 0 R ${trailer}`), 'latin1')
}

/** This PDF claims to have two billion objects, each described by zero bytes. */
export const ENDLESS_TABLE_PDF =
  '%PDF-1.7\n1 0 obj\n<</Type/XRef/W[0 0 0]/Size 2000000000/Length 0>>\nstream\n\nendstream\nendobj\nstartxref\n9\n%%EOF\n'

/** Returns a PDF that holds only a tree of pages. `dictionaries` are the entries of its objects, numbered from 2. */
export const pagesPdf = (dictionaries: string[]): string =>
  toPdf(['/Type /Catalog /Pages 2 0 R', ...dictionaries].map((entries) => `<< ${entries} >>`))

/** Returns a small PDF with 2^`depth` pages, because each list of pages names the next one twice. */
export const repeatedPagesPdf = (depth: number): string =>
  pagesPdf([
    ...Array.from(
      { length: depth },
      (_, level) => `/Type /Pages /Count ${2 ** (depth - level)} /Kids [${level + 3} 0 R ${level + 3} 0 R]`,
    ),
    '/Type /Page /MediaBox [0 0 300 200]',
  ])

function toPdf(objects: string[], trailer = ''): string {
  let file = '%PDF-1.7\n'
  const places = objects.map((object, index) => {
    const place = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const table = file.length
  const size = objects.length + 1
  file += `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`
  file += `trailer\n<< /Size ${size} /Root 1 0 R ${trailer} >>\nstartxref\n${table}\n%%EOF\n`
  return file
}
