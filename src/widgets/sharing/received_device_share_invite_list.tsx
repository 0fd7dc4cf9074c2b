import { Users } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { DeviceSharingInvitationsBloc } from '../../domain/devices/device_sharing_invitations_bloc'
import { DeviceListScrollTarget } from '../../domain/home/device_list_scroll_target'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { CameraModel } from '../../models/camera/camera_model'
import { deviceKindName } from '../../models/camera/device_kind'
import text from '../../theme/text.module.css'
import { allowLineBreaksInEmailAddresses } from '../frames/breakable_text'
import { Icon } from '../icons/icon'
import { ignoreFirstTaps } from '../states/ignore_first_taps'
import { Button } from '../touch/button'
import { shortenOfferedDeviceName } from './offered_device_name'
import styles from './received_device_share_invite_list.module.css'
import { receivedDeviceShareTexts as texts } from './received_device_share_texts'

const slideMs = 200

/**
 * Share offers from other users, side by side above the list of devices. `onHeight` tells this list how much space
 * the offers take. When the height changes, the elements below move smoothly.
 */
export function ReceivedDeviceShareInviteList({ onHeight }: { readonly onHeight?: (px: number) => void }) {
  const invites = useObservableValue(useDependency(DeviceSharingInvitationsBloc).invites)
  const section = useRef<HTMLElement>(null)
  const previousPx = useRef<number>(undefined)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the height depends on the number of offers
  useLayoutEffect(() => {
    const element = section.current
    if (!element) return
    const update = () => {
      // Doesn't read `offsetHeight` if nothing is shown. Reading it forces a layout of the whole page, which would slow
      // down the first render.
      const px = element.hidden ? 0 : element.offsetHeight
      const fromPx = previousPx.current
      if (px === fromPx) return
      previousPx.current = px
      onHeight?.(px)
      // Offers that are there from the start haven't moved anything.
      if (fromPx === undefined) return
      ignoreFirstTaps(element)
      if (element.parentElement?.scrollTop || matchMedia('(prefers-reduced-motion: reduce)').matches) return
      const options = { duration: slideMs, easing: 'cubic-bezier(0, 0, 0, 1)' }
      for (let next = element.nextElementSibling; next; next = next.nextElementSibling)
        next.animate([{ translate: `0 ${fromPx - px}px` }, { translate: '0 0' }], options)
    }
    update()
    const observer = new ResizeObserver(update)
    observer.observe(element)
    return () => observer.disconnect()
  }, [onHeight, invites.length > 0])

  return (
    <section ref={section} className={styles.invites} aria-label={texts.invites} hidden={invites.length === 0}>
      {invites.map((invite, index) => (
        <Invite
          key={invite.physicalDeviceIdentifier}
          invite={invite}
          place={invites.length > 1 ? texts.place(index + 1, invites.length) : undefined}
        />
      ))}
    </section>
  )
}

interface InviteProps {
  readonly invite: CameraModel
  /** Position of this invitation in the list, such as "1 / 3". Undefined if it's the only one. */
  readonly place: string | undefined
}

function Invite({ invite, place }: InviteProps) {
  const bloc = useDependency(DeviceSharingInvitationsBloc)
  const scrollTarget = useDependency(DeviceListScrollTarget)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const [pendingResponse, setPendingResponse] = useState<'Accept' | 'Decline'>()
  const { physicalDeviceIdentifier: id, originalDeviceIdentifier: imei, ownerUser } = invite
  const name = shortenOfferedDeviceName(invite.name)

  const respond = async (response: 'Accept' | 'Decline', work: () => Promise<unknown>, refusal: string) => {
    if (pendingResponse) return
    analytics.track(`Device share Request Notification_${response}`, {
      ...(imei && { 'IMEI Number': imei }),
      'Device Type': deviceKindName(invite.deviceModel),
    })
    setPendingResponse(response)
    feedback.clearMessage()
    try {
      const result = await work()
      if (result === 'withdrawn') return feedback.showMessage(texts.withdrawn(name), { staticText: true })
      if (response === 'Decline') return
      scrollTarget.scrollTo(id)
      feedback.showMessage(texts.accepted(name), { type: 'successful' })
    } catch (error) {
      setPendingResponse(undefined)
      feedback.showFailure(error, refusal)
    }
  }
  return (
    <article className={styles.invite} {...getTestIdAttributes('deviceList_invite', { value: name })}>
      <div className={styles.words}>
        <span className={styles.avatar}>
          <Icon of={Users} size={20} />
        </span>
        <p className={text.bodyMedium}>
          {allowLineBreaksInEmailAddresses(
            texts.cameraSharingShareNotificationBodyMessage(ownerUser?.email ?? '', name),
          )}
        </p>
      </div>
      <div className={styles.answers}>
        {place && <span className={`${styles.place} ${text.labelMedium}`}>{place}</span>}
        <Button
          isWorking={pendingResponse === 'Decline'}
          disabled={pendingResponse === 'Accept'}
          onClick={() =>
            void respond('Decline', () => bloc.declineShareInvite(id), texts.cameraSharingShareRefuseErrorMessage)
          }
        >
          {texts.actionDecline}
        </Button>
        <Button
          isWorking={pendingResponse === 'Accept'}
          disabled={pendingResponse === 'Decline'}
          onClick={() =>
            void respond('Accept', () => bloc.acceptShareInvite(id), texts.cameraSharingShareAcceptErrorMessage)
          }
        >
          {texts.actionAccept}
        </Button>
      </div>
    </article>
  )
}
