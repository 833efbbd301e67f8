/*
 * Lists the engines with version and licence, and below the table a note for each engine that
 * comes with advice. The rows are whatever the operation returns, and the labels are chosen by the
 * window's language. A version that is undefined means the engine wasn't found, while an empty one
 * means that it is installed but its version isn't known.
 */
import type { EngineStatus } from '../engine-status'
import { Note, Section } from './parts'
import { useOperation, useText } from './screen'

/** Shows the result of the operation `describeEngines`. A new `key` loads it again. */
export function EngineTable() {
  const t = useText()
  // Both are undefined until the first reply, so only the title shows. A reply sets one of them.
  const { data: engines, error } = useOperation<EngineStatus[]>('describeEngines')
  return (
    <Section title={t(texts.title)}>
      {error && <Note tone="danger">{error}</Note>}
      {engines && (
        <table>
          <thead>
            <tr>
              <th style={{ width: '50%' }}>{t(texts.name)}</th>
              <th>{t(texts.version)}</th>
              <th>{t(texts.licence)}</th>
            </tr>
          </thead>
          <tbody>
            {engines.map(({ name, version, licence }) => (
              <tr key={name}>
                <td>{name}</td>
                <td>{version === undefined ? t(texts.missing) : version || t(texts.found)}</td>
                <td>{licence}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      {engines?.map(
        ({ name, advice }) =>
          advice && (
            <Note key={name} tone="caution">
              {t(advice)}
            </Note>
          ),
      )}
    </Section>
  )
}

/**
 * May stand below the component, since it is read only when that renders.
 */
const texts = {
  title: { en: 'Engines', zh: '引擎', zh_tw: '引擎', ja: 'エンジン' },
  name: { en: 'Name', zh: '名称', zh_tw: '名稱', ja: '名前' },
  version: { en: 'Version', zh: '版本', zh_tw: '版本', ja: 'バージョン' },
  licence: { en: 'Licence', zh: '许可证', zh_tw: '授權條款', ja: 'ライセンス' },
  found: { en: 'Installed', zh: '已安装', zh_tw: '已安裝', ja: 'インストール済み' },
  missing: { en: 'Not found', zh: '未找到', zh_tw: '找不到', ja: '見つかりません' },
}
