import { type ReactNode, useRef } from 'react'
import { useBackHandler, useDependency } from '../../../kernel/page_context'
import type { Loadable } from '../../../kernel/state'
import text from '../../../theme/text.module.css'
import { DraggableSheetHeader } from '../../../widgets/frames/draggable_sheet_header'
import { FlexibleBottomSheet } from '../../../widgets/frames/flexible_bottom_sheet'
import { SheetTitle } from '../../../widgets/frames/sheet_title'
import { ErrorBar } from '../../../widgets/states/loadable_view'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import styles from './object_sheet.module.css'
import { mapObjectTexts as texts } from './objects_texts'
import { useMoveFocusIntoElement } from './use_move_focus_into_element'

interface MapObjectSheetFrameProps {
  readonly label: string
  readonly footer: ReactNode
  /** Disables the content, for example during a save. */
  readonly isBusy?: boolean
  readonly onClose: (how: 'pulled' | 'back') => void
  readonly children: (isFullScreen: boolean) => ReactNode
}

/** Sheet for the details or the form of an object. The object itself stays visible on the map above the sheet. */
export function MapObjectSheetFrame({ label, footer, isBusy, onClose, children }: MapObjectSheetFrameProps) {
  const goBack = () => onClose('back')
  useBackHandler(true, goBack)
  const place = useRef<HTMLDivElement>(null)
  useMoveFocusIntoElement(place, goBack)
  return (
    <div ref={place} className={styles.place} data-keeps-draft>
      <FlexibleBottomSheet
        label={label}
        header={isFullScreen => <DraggableSheetHeader isFullScreen={isFullScreen} />}
        pages={[
          {
            content: isFullScreen => (
              <div className={styles.content} inert={isBusy}>
                {children(isFullScreen)}
              </div>
            ),
          },
        ]}
        footer={() => <div className={styles.footer}>{footer}</div>}
        onClosed={() => onClose('pulled')}
      />
    </div>
  )
}

interface MapObjectSheetTitleProps {
  readonly title: string
  /** Whether the title is a name that a user has entered. Such names aren't capitalized. */
  readonly isName?: boolean
  readonly kind?: ReactNode
  readonly children?: ReactNode
}

/** Title of a sheet, with the object's kind below it and buttons beside it. */
export function MapObjectSheetTitle({ title, isName, kind, children }: MapObjectSheetTitleProps) {
  return (
    <header className={styles.title}>
      <div>
        <SheetTitle title={title} isName={isName} />
        {kind && <p className={text.bodyMedium}>{kind}</p>}
      </div>
      {children}
    </header>
  )
}

interface LabeledValueRowProps {
  readonly label: string
  readonly value: ReactNode
  readonly children?: ReactNode
}

/** A value with its label. Renders nothing without a value. */
export function LabeledValueRow({ label, value, children }: LabeledValueRowProps) {
  if (value === undefined || value === '') return null
  return (
    <div className={styles.line}>
      <div>
        <p className={text.bodyMedium}>{label}</p>
        <p className={text.bodyLarge}>{value}</p>
      </div>
      {children}
    </div>
  )
}

/** Says that an object's details couldn't be loaded. Offers a retry if that may help. */
export function MapObjectLoadErrorMessage({ details }: { readonly details: Loadable<unknown> }) {
  const editor = useDependency(MapObjectEditorBloc)
  if (details.status !== 'failed') return null
  const { code, isNotFound } = details.error
  if (!isNotFound && code !== 'NotAllowedForUserSubscription') {
    return (
      <div className={styles.bleed}>
        <ErrorBar message={`${texts.detailsFailed}.`} onRetry={() => editor.reloadDetails()} />
      </div>
    )
  }
  return (
    <p className={`${styles.fault} ${text.bodyMedium}`} role="alert">
      {isNotFound ? texts.deletedElsewhere : texts.detailsNeedPlan}
    </p>
  )
}
