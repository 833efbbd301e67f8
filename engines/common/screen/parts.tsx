// Layout elements for engine screens. The window already styles plain elements, so these only use variables of its theme.
import { type ReactNode, useId, useState } from 'react'
import { messageOf } from '../../../base/values'

const gap = 'var(--mantine-spacing-sm)'

export function Section({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  const id = useId()
  return (
    <section aria-labelledby={id} style={{ display: 'grid', gap }}>
      <h3 id={id} style={{ margin: 0 }}>
        {title}
      </h3>
      {hint && <Note>{hint}</Note>}
      {children}
    </section>
  )
}

export const Row = ({ children }: { children: ReactNode }) => (
  <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'end', gap }}>{children}</div>
)

const TONES = { plain: 'var(--ink-soft)', caution: 'var(--caution)', danger: 'var(--danger)' }

export const Note = ({ tone = 'plain', children }: { tone?: keyof typeof TONES; children: ReactNode }) => (
  <p
    role={tone === 'danger' ? 'alert' : undefined}
    style={{ margin: 0, color: TONES[tone], overflowWrap: 'anywhere' }}
  >
    {children}
  </p>
)

const SHARE_PX = 100 // In a narrower field the text is cut off.

/** `share` is the field's part of the width of a `Row`. */
export const Field = ({
  label,
  share = 1,
  children,
}: {
  label: string
  share?: number
  children: ReactNode
}) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
  <label
    style={{
      display: 'grid',
      gridTemplateColumns: 'minmax(0, 1fr)',
      flex: `${share} 1 ${share * SHARE_PX}px`,
      minWidth: 0,
      maxWidth: 'none',
      margin: 0,
    }}
  >
    {label}
    {children}
  </label>
)

interface SettingFieldProps {
  label: string
  value: string | undefined
  placeholder?: string
  /** With more than one row, the field is a text area. */
  rows?: number
  onSave(value: string): Promise<unknown>
}

/** Saves when the field loses the focus. A field of one line also saves on Enter. */
export function SettingField({ label, value = '', placeholder, rows = 1, onSave }: SettingFieldProps) {
  const [draft, setDraft] = useState<string>()
  const { run, error } = useAction()
  const save = () =>
    run(async () => {
      if (draft !== undefined && draft.trim() !== value) await onSave(draft.trim())
      setDraft((current) => (current === draft ? undefined : current))
    })
  const control = {
    value: draft ?? value,
    placeholder,
    style: { width: '100%', maxWidth: 'none' },
    onChange: (event: { target: { value: string } }) => setDraft(event.target.value),
    onBlur: save,
  }
  return (
    <Field label={label}>
      {rows > 1 ? (
        <textarea rows={rows} {...control} />
      ) : (
        <input
          type="text"
          spellCheck={false}
          onKeyDown={({ key }) => key === 'Enter' && save()}
          {...control}
        />
      )}
      {error && <Note tone="danger">{error}</Note>}
    </Field>
  )
}

/** Runs the action of a control and keeps its error, so that it can be shown beside the control. */
export function useAction() {
  const [state, setState] = useState<{ isBusy?: boolean; error?: string }>({})
  async function run(action: () => Promise<unknown>) {
    setState({ isBusy: true })
    try {
      await action()
      setState({})
    } catch (error) {
      setState({ error: messageOf(error) })
    }
  }
  return { ...state, run }
}
