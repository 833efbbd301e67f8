/*
 * Lists the files that a batch can work on, lets the user choose among them, and takes files
 * dropped from the system. All choices live in the `BatchFiles` that is passed in: the header, the
 * rows and the drop handler call its methods, and the observers redraw from its computed lists.
 * Only a drop needs the host first, which finds the paths before the files are added. Each row
 * also asks for earlier results of its file when it appears, and marks the file once they are
 * known.
 */
import { Button, Checkbox, EmptyState } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { formatFileSize } from '../../common/formats'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { EmptyShelf, SparseList, titleWhenCut, toast, useDropTarget } from '../../kit'
import { kindName } from '../../library'
import { TaskCover } from '../task-cover'
import css from './batch-file-list.module.css'
import type { BatchFiles } from './batch-files'
import { FolderFilter } from './folder-filter'

/**
 * Used for the list as well as for the style of a row. The two must agree, or rows would not stand
 * where the list expects them.
 */
const ROW_HEIGHT_PX = 64

/** The files that can be chosen. Files of the system can be dropped here, and are used without importing them. */
export const BatchFileList = observer(function BatchFileList({ files }: { files: BatchFiles }) {
  const t = useText()
  const { listed, selected, kind } = files
  const { isOver, dropProps } = useDropTarget({
    accepts: (types) => types.includes('Files'),
    async onDrop(data) {
      // The files are copied out of the drop before the first `await`, because the browser may
      // empty the drop's data once the event is over. The paths are then requested at the same
      // time, and `Promise.all` keeps the order of the drop.
      const finding = [...data.files].map(async (file) => ({
        name: file.name,
        size: file.size,
        path: await host.getPathForFile(file),
      }))
      const dropped = await Promise.all(finding)
      // Files without a path are left out here: the paths "/a.pdf" and undefined become only
      // "/a.pdf". If this call fails, nothing is added to the list.
      await host.file.rememberOutsideFiles(dropped.flatMap(({ path }) => path ?? []))
      // A false result doesn't mean that nothing was added. If a.pdf and c.docx are dropped for a
      // translation, a.pdf is listed and selected, and the message concerns the other.
      if (!files.addDropped(dropped)) toast.error(t('sivu1241', '不支持的文件类型'), t(...kind.refusal))
    },
  })

  // `data-over` becomes undefined instead of false, since React would write a false data attribute
  // as the text "false", and a selector for the attribute would still match.
  return (
    <section
      className={css.files}
      aria-label={t(...kind.listHeading)}
      data-over={isOver || undefined}
      {...dropProps}
    >
      <header className={css.head}>
        <h3>
          {t(...kind.listHeading)}
          <sup>{t('sivu498', '{{count}}个', { count: selected.length })}</sup>
        </h3>
        <FolderFilter files={files} />
        <Button size="xs" variant="subtle" disabled={!selected.length} onClick={() => files.select([])}>
          {t('sivu560', '清空')}
        </Button>
        <Button size="xs" variant="subtle" disabled={!listed.length} onClick={() => files.select(listed)}>
          {t('sivu22', '全选')}
        </Button>
      </header>
      <div className={css.list}>
        {listed.length ? (
          <SparseList items={listed} rowHeight={ROW_HEIGHT_PX}>
            {(file) => <FileRow key={file.fileId} file={file} files={files} />}
          </SparseList>
        ) : (
          <EmptyState
            className={css.empty}
            icon={<EmptyShelf width={360} />}
            title={t('sivu562', '暂无可处理的文件')}
            description={t('sivu563', '请检查文件夹筛选条件或上传支持的文件格式')}
          />
        )}
      </div>
      {isOver && (
        <p className={css.dropHint}>{t('sivu2188', '松开即可直接使用系统文件，不会导入到应用资料库。')}</p>
      )}
    </section>
  )
})

/**
 * `toggle` replaces the whole set of selected ids, so each mounted row renders again when one is
 * toggled.
 */
const FileRow = observer(function FileRow({ file, files }: { file: LibraryFileRecord; files: BatchFiles }) {
  const t = useText()
  const { workspaceStore } = useStores()
  const { fileId, classify, folderId, size, pagesCount } = file
  // `type` is read here so that the effect runs again when the user switches the kind of work. Its
  // `void` discards the promise, which React would otherwise receive in place of a cleanup
  // function.
  const { type, kind } = files
  // biome-ignore lint/correctness/useExhaustiveDependencies: each type of work has other results
  useEffect(() => void files.lookUpResult(file), [files, file, type])
  const untitled = t('sivu106', '未命名')
  const name = file.name || untitled
  const folder = folderId ? workspaceStore.getFolder(folderId) : undefined
  // Empty facts are filtered out before they are joined. A size of 0 is therefore omitted, but 0
  // pages are shown, as the type check only excludes a missing count.
  const facts = [
    kindName(t, classify),
    folder && (folder.name || untitled),
    size && formatFileSize(size),
    files.hasResult(file) && t(...kind.repeated.mark),
    typeof pagesCount === 'number' && t('sivu532', '{{count}}页', { count: pagesCount }),
  ]
  // The label makes the whole row clickable. The check box has its own `aria-label`, so it is
  // announced by the file name without the facts.
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the check box is a component
    <label className={css.row} style={{ height: ROW_HEIGHT_PX }}>
      <Checkbox
        aria-label={name}
        checked={files.selectedIds.has(fileId)}
        onChange={() => files.toggle(fileId)}
      />
      <TaskCover file={file} />
      <span className={css.words}>
        <span className="sivu-title" {...titleWhenCut}>
          {name}
        </span>
        <small>{facts.filter(Boolean).join(' • ')}</small>
      </span>
    </label>
  )
})
