/**
 * Each colour with the key of its name, in the order in which every list shows them. An annotation stores the colour
 * itself, never its name.
 */
export const ANNOTATION_COLORS = [
  ['sivu850', '#C41E3A'],
  ['sivu851', '#F46D43'],
  ['sivu852', '#D2691E'],
  ['sivu853', '#DAA520'],
  ['sivu854', '#228B22'],
  ['sivu855', '#90EE90'],
  ['sivu856', '#20B2AA'],
  ['sivu857', '#4169E1'],
  ['sivu858', '#8A2BE2'],
  ['sivu859', '#9370DB'],
] as const
