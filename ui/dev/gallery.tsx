// Shows the kit's widgets: run `npx vite` and open /dev/gallery.html. The look of plain Mantine widgets comes from the theme.
import { Button, Menu, Popover, TextInput } from '@mantine/core'
import { Ellipsis, FolderPlus, Folder as FolderSign, Star, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { Icon } from '../common/icon'
import {
  confirm,
  Dialog,
  EmptyShelf,
  FloatingBox,
  IconButton,
  KindIcon,
  KitProvider,
  LoadingLines,
  RenameField,
  Resizer,
  SearchField,
  SidebarGroup,
  SidebarRow,
  toast,
  useDropTarget,
} from '../kit'
import { MarkdownRenderer } from '../markdown'

/**
 * Mounts one page that puts widgets of the kit side by side in named sections, so their look and
 * behaviour can be tried by hand. Sections that need state keep it in their own `useState` hooks
 * and pass nothing to each other, so one can be changed or removed alone. Clicks, drops and drags
 * either feed that state or call `toast` and `confirm` directly. The render call stands last
 * because the components read module constants that are declared further down.
 */
function Gallery() {
  return (
    <div style={{ height: '100%', overflow: 'auto', padding: 32, display: 'grid', gap: 24 }}>
      <Notices />
      <Dialogs />
      <Fields />
      <Rows />
      <Icons />
      <Sample name="Empty and loading">
        <EmptyShelf width={300} />
        <div style={{ width: 300 }}>
          <LoadingLines />
        </div>
      </Sample>
      <Sample name="Markdown">
        <div style={{ width: 560 }}>
          <MarkdownRenderer source={text} enableMath codeBlockActions />
        </div>
      </Sample>
    </div>
  )
}

/**
 * Backslashes are doubled and backticks escaped because this is a template literal: `\\sqrt`
 * reaches the renderer as `\sqrt`, while a single backslash would be lost. The table agrees with
 * the Python function: 2 m gives the root of 2 × 6,371,000 × 2, about 5,048 m or 5 km, and 40 m
 * gives about 22,576 m or 23 km. Keep the last line of the code block long, since it is what makes
 * the block overflow.
 */
const text = `## How far is the horizon?

From a height $h$ one sees about $\\sqrt{2Rh}$ far, [so they say](https://example.org)[^1]:

$$d = \\sqrt{(R+h)^2 - R^2} \\approx \\sqrt{2Rh}$$

> The sea is never quite flat.

| From | Height | Horizon |
| --- | --: | --: |
| The beach | 2 m | 5 km |
| A lighthouse | 40 m | 23 km |

- [x] Take \`R\` in metres
- [ ] Mind the air, which bends light

\`\`\`python
def horizon(height, radius=6_371_000):
    return (2 * radius * height) ** 0.5  # metres, and a line that is longer than the block is wide
\`\`\`

[^1]: Without the air.`

function Notices() {
  // The click opens a second notice that carries no action, so an undo cannot itself be undone
  // from here. Nothing is really moved or restored; the notices are the only effect.
  const undo = { label: 'Undo', onClick: () => toast({ title: 'Undone' }) }
  return (
    <Sample name="Notices">
      <Button onClick={() => toast({ title: 'Moved to the trash', action: undo })}>
        plain, with an action
      </Button>
      <Button onClick={() => toast.success('Exported', 'Middlemarch, annotated.pdf')}>success</Button>
      <Button
        onClick={() => toast.error('Export failed', 'The disk is full. Free some space, then try again.')}
      >
        failure
      </Button>
    </Sample>
  )
}

function Dialogs() {
  // Two flags and not one, since each dialog opens and closes without regard to the other.
  const [isOpen, setOpen] = useState(false)
  const [isQuietOpen, setQuietOpen] = useState(false)
  // Undefined means no box: `FloatingBox` is mounted only while a point is set, and its `onClose`
  // unmounts it by clearing the point. The point comes from `clientX` and `clientY`, which count
  // from the corner of the viewport, so a click at 300, 120 gives `{ left: 300, top: 120 }`.
  const [box, setBox] = useState<{ top: number; left: number }>()
  // Shared by a button on the page and the red button inside the workspace dialog, so the same
  // question can be seen alone and on top of another dialog.
  const ask = async () => {
    // Hides the module's Markdown `text` within this function.
    const text = 'Are you sure you want to delete this conversation? This action cannot be undone.'
    // Waits until the question is answered, so the notice below can tell which way it went. The
    // dialog underneath stays open either way, because its flag is not touched.
    const isSure = await confirm({ title: 'Confirm', text, action: 'Delete' })
    toast({ title: isSure ? 'Deleted' : 'Kept' })
  }
  return (
    <Sample name="Dialogs and what floats">
      <Button onClick={ask}>question</Button>
      <Button onClick={() => setOpen(true)}>dialog over dialog</Button>
      <Dialog title="Workspace" opened={isOpen} onClose={() => setOpen(false)}>
        <TextInput label="Name" mb={16} />
        <Popover withinPortal>
          <Popover.Target>
            <Button mr={8}>popover</Button>
          </Popover.Target>
          <Popover.Dropdown>
            <TextInput autoFocus placeholder="Inside a dialog" />
          </Popover.Dropdown>
        </Popover>
        <Button variant="filled" color="red" onClick={ask}>
          Delete
        </Button>
      </Dialog>
      <Button onClick={() => setQuietOpen(true)}>70 % wide, title hidden</Button>
      <Dialog
        title="Settings"
        titleHidden
        width="70%"
        height="85%"
        opened={isQuietOpen}
        onClose={() => setQuietOpen(false)}
      >
        Content up to the edges.
      </Dialog>
      <Button onClick={({ clientX, clientY }) => setBox({ left: clientX, top: clientY })}>
        box at a point
      </Button>
      {box && (
        <FloatingBox {...box} label="Tags" onClose={() => setBox(undefined)}>
          <TextInput m={12} placeholder="Search tags" />
        </FloatingBox>
      )}
    </Sample>
  )
}

function Fields() {
  const [search, setSearch] = useState('')
  // Pixels, shown in the box and changed by its grip. The handler takes `x` as a change and not as
  // a position: from 160, an `x` of 20 gives 180 when the direction is 'right' and 140 otherwise.
  // A negative `x` on the left side therefore widens the box.
  const [width, setWidth] = useState(160)
  return (
    <Sample name="Fields and grips">
      <SearchField placeholder="Search files..." value={search} onChange={setSearch} />
      <div style={{ position: 'relative', width, padding: 6, background: 'var(--fill)' }}>
        {width} px
        <Resizer onResize={({ direction, x }) => setWidth(width + (direction === 'right' ? x : -x))} />
      </div>
    </Sample>
  )
}

function Rows() {
  // Changed in two ways, by renaming and by dropping a file; both end in `setName`, and the row
  // shows the result.
  const [name, setName] = useState('Reading group, spring term')
  const [isRenaming, setRenaming] = useState(false)
  // The target wraps the row as well as the rename field, so a file can be dropped in either
  // state. `isOver` only switches the outline.
  const { isOver, dropProps } = useDropTarget({
    // Browsers list the type 'Files' when a drag carries files, so a drag of plain text is
    // refused.
    accepts: (types) => types.includes('Files'),
    // Only the first file counts, and just its name is used. An empty list leaves the name as it
    // is.
    onDrop: ({ files }) => setName(files[0]?.name ?? name),
  })
  const folder = <FolderSign size={16} />
  return (
    <Sample name="Sidebar">
      <div style={{ width: 230, background: 'var(--desk)', padding: 8 }}>
        <SidebarGroup
          label="Folder"
          action={
            <IconButton size="xs" label="New Folder">
              <FolderPlus size={16} />
            </IconButton>
          }
        >
          <div {...dropProps} style={isOver ? { outline: '2px solid var(--pen)' } : undefined}>
            {isRenaming ? (
              <RenameField
                name={name}
                onDone={(changed) => {
                  // Closes the field in every case, also when there is no new name.
                  setRenaming(false)
                  // An empty or missing result keeps the old name.
                  if (changed) setName(changed)
                }}
              />
            ) : (
              <SidebarRow
                icon={folder}
                label={name}
                actions={
                  <Menu>
                    <Menu.Target>
                      <IconButton size="sm" label="More">
                        <Ellipsis size={16} />
                      </IconButton>
                    </Menu.Target>
                    <Menu.Dropdown>
                      <Menu.Item onClick={() => setRenaming(true)}>Rename</Menu.Item>
                      <Menu.Divider />
                      <Menu.Item color="red" leftSection={<Trash2 size={16} />}>
                        Delete
                      </Menu.Item>
                    </Menu.Dropdown>
                  </Menu>
                }
              />
            )}
          </div>
          <SidebarRow icon={<KindIcon kind="epub" />} label="Middlemarch" active badge={3} />
          <SidebarRow icon={<Star size={16} />} label="Favorites" badge="99+" />
        </SidebarGroup>
      </div>
    </Sample>
  )
}

function Icons() {
  // The ids serve as React keys and as captions too, so each may occur only once. The part before
  // the colon names the icon set.
  const ids = ['lucide:folder', 'twemoji:crab', 'simple-icons:anthropic', 'mdi:file-pdf', 'academicons:arxiv']
  return (
    <Sample name="Icons by their ids">
      {ids.map((id) => (
        <span key={id}>
          <Icon icon={id} size={16} /> {id}
        </span>
      ))}
    </Sample>
  )
}

/**
 * A constant is not hoisted with its value as the functions above are. The sections may still use
 * it, because they first run in the render that starts after this line.
 */
const Sample = ({ name, children }: { name: string; children: ReactNode }) => (
  <section>
    <h4>{name}</h4>
    <div style={{ display: 'flex', gap: 12, alignItems: 'center' }}>{children}</div>
  </section>
)

// The cast only satisfies the type checker: if the page has no element with the id 'root',
// `createRoot` throws.
createRoot(document.getElementById('root') as HTMLElement).render(
  <KitProvider>
    <Gallery />
  </KitProvider>,
)
