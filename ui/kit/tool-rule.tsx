import css from './tool-rule.module.css'

/** Parts groups of buttons in a bar. */
export const ToolRule = () => <span className={css.rule} />
