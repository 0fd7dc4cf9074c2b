/*
 * Shows one feeding time with its start, duration, speed and days, and offers changes to those who
 * may make them. The texts come from the formatting functions, while switching, duplicating and
 * deleting go through the bloc with the program and the slot. Duplicating and deleting share
 * `isWorking`, which marks the card and its menu as busy. The switch doesn't set that flag, as its
 * promise goes straight to `AsyncSwitch`.
 */
import { useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { getFeedingProgramAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../../models/feeders/feeder_program'
import text from '../../../theme/text.module.css'
import { MenuItem } from '../../../widgets/frames/menu'
import { feedingTimeRoute } from '../feeders_routes'
import { AsyncSwitch } from './async_switch'
import { FeederProgramBloc } from './feeder_program_bloc'
import { FeedingCardActionsMenu } from './feeding_card_actions_menu'
import styles from './feeding_program_card.module.css'
import { formatEstimatedFeedingTime, formatFeedingStartTime, formatFeedingWeekdays } from './feeding_time'
import { feederPlannerTexts as texts } from './planner_texts'

interface FeedingTimeCardProps {
  readonly feeder: AppCameraModel
  readonly program: FeederProgramModel
  readonly slot: FeederProgramTimeSlot
  /**
   * If false, the card is plain text: the button that opens the editor, the switch and the menu
   * are all left out.
   */
  readonly mayChange: boolean
  /** Called when the program has no feeding times left. */
  readonly onLastDeleted: () => void
}

/** One feeding time of a program. Opens the editor when tapped. */
export function FeedingTimeCard({ feeder, program, slot, mayChange, onLastDeleted }: FeedingTimeCardProps) {
  const bloc = useDependency(FeederProgramBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const [isWorking, setIsWorking] = useState(false)
  const start = formatFeedingStartTime(slot)
  // Undefined for a clock time, and also if no dawn or dusk time is available for the feeder. The
  // line below the start is then left out.
  const sunTime = slot.sunPosition && formatEstimatedFeedingTime(slot.sunPosition, feeder)
  // Takes a promise rather than a function, so the work has already begun when `isWorking` turns
  // true.
  const run = async (work: Promise<unknown>) => {
    setIsWorking(true)
    await work
    setIsWorking(false)
  }
  const remove = async () => {
    // This count still includes the slot to be deleted, so 1 means that none will be left. With
    // two feeding times, the callback isn't called.
    const isLast = program.timeSlots.length === 1
    if ((await bloc.deleteTimeSlot(program, slot)) && isLast) onLastDeleted()
  }
  // `data-off` becomes undefined for an active time because React then omits the attribute,
  // whereas `false` would be written out as "false". A speed that isn't a string uses the
  // 'unknown' text.
  return (
    <article className={styles.card} data-off={!slot.isEnabled || undefined} aria-busy={isWorking}>
      {mayChange && (
        <button
          type="button"
          className={styles.open}
          aria-label={texts.openTime(start)}
          onClick={() => void router.push(feedingTimeRoute, { camera: feeder, target: { program, slot } })}
        />
      )}
      <div className={styles.words}>
        <h3 className={text.titleLarge}>{start}</h3>
        {sunTime && <span className={text.bodyMedium}>{sunTime}</span>}
        <span className={text.bodyMedium}>
          {texts.times(
            [texts.howMuch(slot.duration, texts.speedsWithin[typeof slot.speed === 'string' ? slot.speed : 'unknown'])],
            formatFeedingWeekdays(slot.days),
          )}
        </span>
      </div>
      {mayChange && (
        <div className={styles.controls}>
          <AsyncSwitch
            isOn={slot.isEnabled}
            label={start}
            onChange={isOn => bloc.enableTimeSlot(program, slot, isOn)}
          />
          <FeedingCardActionsMenu
            label={texts.more(start)}
            isWorking={isWorking}
            onOpen={() =>
              analytics.track('Programinfo_ feedingtime management', getFeedingProgramAnalyticsProperties(feeder))
            }
          >
            <MenuItem label={texts.duplicate} onChoose={() => void run(bloc.duplicateTimeSlot(program, slot))} />
            <MenuItem label={texts.delete} tone="danger" onChoose={() => void run(remove())} />
          </FeedingCardActionsMenu>
        </div>
      )}
    </article>
  )
}
