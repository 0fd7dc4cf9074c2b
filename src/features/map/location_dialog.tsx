import { useEffect } from 'react'
import { LocationUseCase } from '../../domain/location/location_use_case'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { mapTexts as texts } from './map_texts'

type Reason = 'permissionDenied' | 'locationDisable'

/**
 * Says how to get the phone to tell where it is. No app may open those settings from a browser. Who comes back from them
 * and has allowed it needn't tap anything more: then it closes by itself, with true.
 */
export function LocationDialog({ argument: status, close }: DialogProps<Reason, boolean>) {
  const { allowedOnReturn } = useInstance(LocationUseCase)
  useEffect(() => {
    const coming = allowedOnReturn.subscribe(() => close(true))
    return () => coming.unsubscribe()
  }, [allowedOnReturn, close])
  return (
    <PlainDialog
      title={texts.mapPagePermissionAlertTitle}
      actions={<DialogTextButton label={commonTexts.actionClose} onPressed={() => close()} />}
    >
      {texts.mapPagePermissionAlertMessage[status]}
    </PlainDialog>
  )
}
