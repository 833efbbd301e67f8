import { observer } from 'mobx-react-lite'
import { canEditAuthoredItem } from '../core/author-rules'
import type { ReaderUIProps } from '../core/reader'
import { AnnotationMorePopup } from './annotations/annotation-more-popup'
import { PasswordForm } from './password-form'
import { OverlayPopup } from './popups/overlay-popup'
import { SelectionPopup } from './popups/selection-popup'
import { ViewPopup } from './popups/view-popup'
import css from './view.module.css'
import { ViewFailure } from './view-failure'

/** The area of the pages, with everything that floats over them. */
export const View = observer(({ reader }: { reader: ReaderUIProps }) => {
  const { state, curFile } = reader
  const { primaryViewSelectionPopup, primaryViewOverlayPopup } = state
  return (
    <div className={css.view}>
      {reader.modeSwitch}
      {/* Represents the frame in the order of Tab, because the frame is elsewhere in the document. */}
      <div
        data-tabstop="1"
        data-proxy={`#primary-view-${CSS.escape(curFile.fileId)} > iframe:last-of-type`}
        tabIndex={-1}
      />
      {state.failure && <ViewFailure reader={reader} />}
      {state.passwordPopup && (
        <PasswordForm isWrong={state.passwordPopup.isWrong} onEnter={reader.onEnterPassword} />
      )}
      {primaryViewSelectionPopup && !state.readOnly && (
        <SelectionPopup
          params={primaryViewSelectionPopup}
          onAddAnnotation={reader.onAddAnnotation}
          onChangeTextSelectionAnnotationMode={reader.onChangeTextSelectionAnnotationMode}
        />
      )}
      <AnnotationPopup reader={reader} />
      {primaryViewOverlayPopup && (
        <OverlayPopup
          params={primaryViewOverlayPopup}
          onOpenLink={reader.onOpenLink}
          onNavigate={reader.onNavigate}
          onClose={reader.onCloseOverlayPopup}
        />
      )}
    </div>
  )
})

/** Keeps the popup clear of the annotation, on whichever side it is, so that its handles and ends can be dragged. */
const HANDLE_ROOM_PX = 10

/** Shows the current version of the annotation, and closes when it is deleted. */
const AnnotationPopup = observer(({ reader }: { reader: ReaderUIProps }) => {
  const { primaryViewAnnotationPopup: popup, annotations } = reader.state
  const annotation = popup && annotations.find(({ id }) => id === popup.annotation.id)
  if (!annotation) return null
  return (
    <ViewPopup key={annotation.id} className="annotation-popup" rect={popup.rect} padding={HANDLE_ROOM_PX}>
      <AnnotationMorePopup
        annotation={annotation}
        curFile={reader.curFile}
        mayEdit={!annotation.readOnly && canEditAuthoredItem(annotation.authorName, reader.state.authorName)}
        onChange={(change) => reader.onUpdateAnnotations([change])}
        onDelete={reader.onDeleteAnnotations}
        onOpenTagsPopup={reader.onOpenTagsPopup}
        onToggleAnnotationsView={reader.onToggleAnnotationsView}
      />
    </ViewPopup>
  )
})
