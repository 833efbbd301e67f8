// The icons that folders and workspaces can have. Their records store these ids.
const ids = (names: string) => names.split(' ').map((name) => `lucide:${name}`)

/**
 * Each piece but the last must end with a space. Otherwise `flame` and `plane` would join into the
 * single id `lucide:flameplane`.
 */
export const FolderIcons = ids(
  'folder folder-open star heart bookmark gift rocket bug bell image message-circle shopping-bag aperture sun flame ' +
    'plane snowflake fish palette chart-pie cloud-download pin user-round alarm-clock leaf music4 gamepad2 camera ' +
    'globe zap',
)

/**
 * Some ids, such as `lucide:globe`, are in both tables. They must be unique only within one, where
 * they serve as keys.
 */
export const FolderColorIcons = ids(
  'coffee cake-slice cherry flower-2 tree-pine carrot paw-print pizza gem moon-star sparkles umbrella waves trophy ' +
    'lamp key-round lightbulb headphones camera globe music4 leaf bike palette sun smile cloud-sun cloud-moon ' +
    'sailboat gift',
)
