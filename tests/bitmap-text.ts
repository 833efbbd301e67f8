/** What `fixtures/bitmap-fonts.pdf` says. TeX has made it with the bitmap fonts of older papers. */
export const BITMAP_TEXT = `The official findings differ: five difficult floors, two baffling
offices and “one flat affair”—but efficient staff.
An angle α ≤ π is β × γ in f('x').
• Die “große finnische Küche” – hős.
Новый мир.`
