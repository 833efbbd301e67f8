import css from './tool-rule.module.css'

/** Separates groups of buttons in a bar. */
export const ToolRule = () => <span className={css.rule} />
