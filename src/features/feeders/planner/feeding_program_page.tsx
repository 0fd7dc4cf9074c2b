import { CalendarClock } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { getFeedingProgramAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { useDependency, usePageLeaveGuard, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { FeederProgramModel } from '../../../models/feeders/feeder_program'
import text from '../../../theme/text.module.css'
import { TextField } from '../../../widgets/fields/text_field'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PlaceholderWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { type FeedingProgramArgs, feedingTimeRoute } from '../feeders_routes'
import { AsyncSwitch } from './async_switch'
import { FeederProgramBloc } from './feeder_program_bloc'
import styles from './feeding_program_page.module.css'
import { isOwnFeedingProgram, sortFeedingTimeSlots } from './feeding_time'
import { FeedingTimeCard } from './feeding_time_card'
import { feederPlannerTexts as texts } from './planner_texts'
import { useUserId } from './use_user_id'

/** One program: its name, its feeding times, and the feeders that it's assigned to. */
export default function FeedingProgramPage({ argument, close }: PageProps<FeedingProgramArgs>) {
  const { camera, program: opened } = argument
  const bloc = useDependency(FeederProgramBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const { request, programs } = useDependency(FeederProgramUseCase)
  const program = useObservableValue(programs)?.find(({ id }) => id === opened.id)
  // A deleted program doesn't come back. During a reload, the page would show it again.
  const { status } = useServerData(request, { isNeeded: program !== undefined })
  const isGone = !program && status === 'ready'
  const shown = program ?? opened
  const devices = useObservableValue(useDependency(LocalCamerasUseCase).cameras.records)
  // Checks the program as it was opened: once a friend removes it from the shared feeder, it no longer shows its owner.
  const mayChange = isOwnFeedingProgram(opened, devices ?? [], useUserId())
  useEffect(() => {
    if (program && mayChange) void bloc.removeFeedersWithoutLocation(program).catch(() => {})
  }, [bloc, program, mayChange])

  const add = () => {
    analytics.track('ProgramInfo_Add FeedTiming', getFeedingProgramAnalyticsProperties(camera))
    void router.push(feedingTimeRoute, { camera, target: { program: shown } })
  }
  return (
    <PageFrame
      title={texts.program}
      banner={<ModeBanner />}
      bottom={
        !isGone &&
        mayChange && (
          <Button look="filled" onClick={add}>
            {texts.addFeedingTime}
          </Button>
        )
      }
    >
      {isGone ? (
        <PlaceholderWidget image={CalendarClock} {...(mayChange ? texts.programGone : texts.programHidden)} isAlert />
      ) : (
        <>
          {mayChange ? (
            <Name program={shown} feeder={camera} />
          ) : (
            <div className={styles.part}>
              <h2 className={text.titleLarge}>{shown.name}</h2>
              <p className={text.bodyMedium}>{texts.ownerChanges}</p>
            </div>
          )}
          <section className={styles.part} aria-labelledby="feeding_times">
            <h2 id="feeding_times" className={text.titleMedium}>
              {texts.feedingTimes}
            </h2>
            {shown.timeSlots.length === 0 && <p className={text.bodyMedium}>{texts.noTimes}</p>}
            {sortFeedingTimeSlots(shown.timeSlots).map(slot => (
              <FeedingTimeCard
                key={slot.id}
                feeder={camera}
                program={shown}
                slot={slot}
                mayChange={mayChange}
                onLastDeleted={close}
              />
            ))}
          </section>
          <Feeders program={shown} />
        </>
      )}
    </PageFrame>
  )
}

interface NameProps {
  readonly program: FeederProgramModel
  readonly feeder: AppCameraModel
}

/**
 * The field for a program's name. The name is saved when the user leaves the field or the page, unless it's empty.
 * Until the user types, the field shows changes from other phones.
 */
function Name({ program, feeder }: NameProps) {
  const bloc = useDependency(FeederProgramBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const [typed, setTyped] = useState<string>()
  const name = typed ?? program.name
  const newName = name.trim()
  // The name that is being saved. Prevents a second request, since leaving the page can call `save` twice.
  const saving = useRef<string>(undefined)
  const save = async () => {
    if (!newName || newName === program.name) return setTyped(undefined)
    if (saving.current === newName) return
    saving.current = newName
    analytics.track('Programinfo_ ProgramName', getFeedingProgramAnalyticsProperties(feeder))
    const isSaved = await bloc.renameProgram(program, newName)
    if (saving.current === newName) saving.current = undefined
    // After a failure, the typed name stays in the field for a retry.
    if (isSaved) setTyped(current => (current?.trim() === newName ? undefined : current))
  }
  usePageLeaveGuard(() => {
    // Don't wait for the request, since a slow connection would keep the page from closing.
    void save()
    analytics.track('ProgramInfo_Back', getFeedingProgramAnalyticsProperties(feeder))
    return true
  })
  return (
    <form
      className={styles.name}
      onSubmit={event => {
        event.preventDefault()
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      }}
    >
      <TextField
        label={texts.programName}
        value={name}
        hasHelp={false}
        autoComplete="off"
        enterKeyHint="done"
        onValue={setTyped}
        onBlur={() => void save()}
      />
    </form>
  )
}

/** Assigns the program to feeders. An assigned program can still be turned off in the feeder's planner. */
function Feeders({ program }: { readonly program: FeederProgramModel }) {
  const bloc = useDependency(FeederProgramBloc)
  const cameras = useObservableValue(useDependency(LocalCamerasUseCase).cameras.records) ?? []
  const feeders = cameras.filter(
    camera => deviceTypeOf(camera.model) === 'feeder' && hasPermission(camera, 'changeSettings'),
  )
  if (feeders.length === 0) return null
  return (
    <section className={styles.part} aria-labelledby="program_feeders">
      <h2 id="program_feeders" className={text.titleMedium}>
        {texts.feeders}
      </h2>
      <p className={text.bodyMedium}>{texts.feedersHint}</p>
      {feeders.map(feeder => (
        <div key={feeder.id} className={styles.feeder}>
          <span className={text.bodyLarge}>{feeder.name}</span>
          <AsyncSwitch
            isOn={program.feeders.some(({ feederId }) => feederId === feeder.cloudId)}
            label={feeder.name}
            onChange={isOn => bloc.assignFeeder(feeder, program, isOn)}
          />
        </div>
      ))}
    </section>
  )
}
