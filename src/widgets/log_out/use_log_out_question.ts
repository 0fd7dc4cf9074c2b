import { CloudProvider } from '../../cloud/cloud_provider'
import { DeviceChangeQueue } from '../../domain/devices/settings/device_change_queue'
import { QueuedDeviceChangesDbProvider } from '../../domain/devices/settings/queued_device_changes_db_provider'
import { hasUnsavedMapWork } from '../../domain/map/unsaved_map_work'
import { hasUnsentChatMessages } from '../../domain/support_chat/unsent_messages'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useDependencyGetter } from '../../kernel/page_context'
import { KeyValueStore } from '../../storage/key_value_store'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'
import { ConfirmationDialog } from '../frames/confirmation_dialog'
import { logOutTexts as texts } from './log_out_texts'

/** After some time in the background, an iPhone's databases may not respond. Users can log out nevertheless. */
const databaseTimeoutMs = 3000

/**
 * Returns a function that sends unsent changes, and then asks whether to log out. It resolves to whether the user wants
 * that. With `onlyIfNeeded`, it doesn't ask if nothing would be lost.
 */
export function useLogOutQuestion(): (options?: { readonly onlyIfNeeded?: boolean }) => Promise<boolean> {
  const cloud = useDependency(CloudProvider)
  const deviceChanges = useDependency(DeviceChangeQueue)
  const storedDeviceChanges = useDependency(QueuedDeviceChangesDbProvider)
  const database = useDependency(KeyValueStore)
  const feedback = useDependency(Feedback)
  const get = useDependencyGetter()

  /**
   * Whether to warn about unsent changes and unsaved work on the map: signing out deletes them. Another window of the
   * app may have stored some of them. If the phone's storage is full, unsent changes are only in `pending`. Rejects or
   * never settles if the phone's databases fail.
   */
  const findUnsentChanges = async () => {
    if (deviceChanges.pending.value.length > 0) return true
    const stored = await storedDeviceChanges.getAll()
    if (stored.length > 0 || (await hasUnsavedMapWork(database))) return true
    return hasUnsentChatMessages(get)
  }
  const sendAndFindUnsentChanges = async () => {
    await deviceChanges.flush()
    return waitForResultOrTimeout(findUnsentChanges(), databaseTimeoutMs)
  }
  return async ({ onlyIfNeeded = false } = {}) => {
    const hasUnsentChanges = await feedback.whileLoading(sendAndFindUnsentChanges()).catch(() => undefined)
    if (onlyIfNeeded && hasUnsentChanges === false) return true
    const unsentWarning = hasUnsentChanges ? texts.accountLogOutUnsent : texts.accountLogOutMaybeUnsent
    const message = hasUnsentChanges === false ? texts.accountLogOutDialog : unsentWarning
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.accountLogOutQuestion,
      message: cloud.isDemoMode ? texts.accountLeaveDemo : message,
      action: texts.accountLogOut,
    })
    return isSure === true
  }
}
