import { Users } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { ShareInvitesBloc } from '../../domain/devices/share_invites_bloc'
import { DeviceInSight } from '../../domain/home/device_in_sight'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { CameraModel } from '../../models/camera/camera_model'
import { deviceKindName } from '../../models/camera/device_kind'
import text from '../../theme/text.module.css'
import { Icon } from '../icons/icon'
import { Button } from '../touch/button'
import { sharingTexts as texts } from './share_files_texts'
import styles from './share_invites.module.css'

const slideMs = 200

/**
 * What others offer to share, above the list; several lie side by side. It tells its height, because the list below
 * counts from the top, and what lies below slides to its new place.
 */
export function ShareInvites({ onHeight }: { readonly onHeight?: (px: number) => void }) {
  const invites = useValue(useInstance(ShareInvitesBloc).invites)
  const section = useRef<HTMLElement>(null)
  const former = useRef(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows what is shown
  useLayoutEffect(() => {
    const element = section.current
    if (!element) return
    const update = () => {
      // To ask for it lays out the whole page, in the middle of its first drawing.
      const px = element.hidden ? 0 : element.offsetHeight
      if (px === former.current) return
      const from = `0 ${former.current - px}px`
      former.current = px
      onHeight?.(px)
      if (element.parentElement?.scrollTop || matchMedia('(prefers-reduced-motion: reduce)').matches) return
      const options = { duration: slideMs, easing: 'cubic-bezier(0, 0, 0, 1)' }
      for (let next = element.nextElementSibling; next; next = next.nextElementSibling)
        next.animate([{ translate: from }, { translate: '0 0' }], options)
    }
    update()
    const watch = new ResizeObserver(update)
    watch.observe(element)
    return () => watch.disconnect()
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
  /** Which of several it is. */
  readonly place: string | undefined
}

function Invite({ invite, place }: InviteProps) {
  const bloc = useInstance(ShareInvitesBloc)
  const inSight = useInstance(DeviceInSight)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const [answer, setAnswer] = useState<'Accept' | 'Decline'>()
  const { physicalDeviceIdentifier: id, originalDeviceIdentifier: imei, name, ownerUser } = invite

  const give = async (given: 'Accept' | 'Decline', work: () => Promise<void>, refusal: string) => {
    if (answer) return
    analytics.track(`Device share Request Notification_${given}`, {
      ...(imei && { 'IMEI Number': imei }),
      'Device Type': deviceKindName(invite.deviceModel),
    })
    setAnswer(given)
    feedback.forgetMessage()
    try {
      await work()
      if (given === 'Decline') return
      inSight.want(id)
      feedback.showMessage(texts.accepted(name), { type: 'successful' })
    } catch (error) {
      setAnswer(undefined)
      feedback.showFailure(error, refusal)
    }
  }
  return (
    <article className={styles.invite} {...marked('deviceList_invite', { value: name })}>
      <div className={styles.words}>
        <span className={styles.avatar}>
          <Icon of={Users} size={20} />
        </span>
        <p className={text.bodyMedium}>
          {texts.cameraSharingShareNotificationBodyMessage(ownerUser?.email ?? '', name)}
        </p>
      </div>
      <div className={styles.answers}>
        {place && <span className={`${styles.place} ${text.labelMedium}`}>{place}</span>}
        <Button
          isWorking={answer === 'Decline'}
          disabled={answer === 'Accept'}
          onClick={() =>
            void give('Decline', () => bloc.declineShareInvite(id), texts.cameraSharingShareRefuseErrorMessage)
          }
        >
          {texts.actionDecline}
        </Button>
        <Button
          isWorking={answer === 'Accept'}
          disabled={answer === 'Decline'}
          onClick={() =>
            void give('Accept', () => bloc.acceptShareInvite(id), texts.cameraSharingShareAcceptErrorMessage)
          }
        >
          {texts.actionAccept}
        </Button>
      </div>
    </article>
  )
}
