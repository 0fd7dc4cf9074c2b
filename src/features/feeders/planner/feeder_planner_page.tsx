import { CalendarClock } from 'lucide-react'
import { useStoredServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useClosePageWithDevice, useUpToDateDevice } from '../../../domain/devices/use_device'
import {
  getFeedingPlannerAnalyticsProperties,
  getFeedingTimeAnalyticsProperties,
} from '../../../domain/feeders/feeder_analytics'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { useDependency, useOnPageOpen, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import type { FeederProgramModel } from '../../../models/feeders/feeder_program'
import text from '../../../theme/text.module.css'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../../widgets/frames/use_back_navigation_analytics'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { PlaceholderWidget, ShaderProgressWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { type FeederPageArgs, feedingProgramNameRoute } from '../feeders_routes'
import styles from './feeder_planner_page.module.css'
import { FeederProgramBloc } from './feeder_program_bloc'
import { FeedingCalendar } from './feeding_calendar'
import { FeedingProgramCard } from './feeding_program_card'
import { isFeedingProgramEnabled, isFeedingScheduleFull } from './feeding_time'
import { feederPlannerTexts as texts } from './planner_texts'
import { ProgramsHeader } from './programs_header'

/** A feeder's planner: the calendar of its feedings, and the user's programs. */
export default function FeederPlannerPage({ argument }: PageProps<FeederPageArgs>) {
  const feeder = useUpToDateDevice(argument.camera)
  useClosePageWithDevice(feeder)
  const useCase = useDependency(FeederProgramUseCase)
  const bloc = useDependency(FeederProgramBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const programs = useStoredServerData(useCase.request, useCase.programs)
  useOnPageOpen(() => analytics.track('Program Planner', getFeedingTimeAnalyticsProperties(feeder)))

  const mayChange = hasPermission(feeder, 'changeSettings')
  const { data = [] } = programs
  const count = data.length
  useBackNavigationAnalytics(() =>
    analytics.track('ProgramPlanner_Back', getFeedingPlannerAnalyticsProperties(feeder, count)),
  )
  const add = () => {
    if (isFeedingScheduleFull(data, feeder.cloudId)) return void bloc.showLimit(feeder)
    analytics.track('ProgramPlanner_AddProgram', getFeedingPlannerAnalyticsProperties(feeder, count))
    void router.push(feedingProgramNameRoute, { camera: feeder })
  }
  return (
    <PageFrame
      title={feeder.name}
      isName
      banner={<ModeBanner />}
      bottom={
        mayChange && (
          // Disabled until the existing programs are loaded, since they count toward the maximum number of feeding
          // times.
          <Button look="filled" disabled={programs.data === undefined} onClick={add}>
            {texts.addProgram}
          </Button>
        )
      }
    >
      <FeedingCalendar
        feeder={feeder}
        onTurn={how => analytics.track(calendarEvents[how], getFeedingPlannerAnalyticsProperties(feeder, count))}
      />
      <LoadableView
        value={programs}
        skeleton={<Skeleton />}
        failed={texts.programsFailed}
        failedIcon={CalendarClock}
        onRetry={() => void useCase.request.reload()}
      >
        {all => <Programs feeder={feeder} programs={all} mayChange={mayChange} />}
      </LoadableView>
    </PageFrame>
  )
}

const calendarEvents = {
  picked: 'Program Planner_Calendar Dropdown',
  previous: 'Program Planner_Calendar Previous Button',
  next: 'Program Planner_Calendar Next Button',
} as const

interface ProgramsProps {
  readonly feeder: AppCameraModel
  readonly programs: readonly FeederProgramModel[]
  readonly mayChange: boolean
}

function Programs({ feeder, programs, mayChange }: ProgramsProps) {
  if (programs.length === 0) {
    return <PlaceholderWidget image={CalendarClock} title={texts.noPrograms} message={texts.noProgramsHint} />
  }
  const isFed = programs.some(program => isFeedingProgramEnabled(program, feeder.cloudId))
  return (
    <section className={styles.programs} aria-labelledby="feeder_programs">
      <ProgramsHeader id="feeder_programs" feeder={feeder} count={programs.length} />
      {!isFed && <p className={text.bodyMedium}>{texts.noneRuns}</p>}
      {programs.map(program => (
        <FeedingProgramCard
          key={program.id}
          feeder={feeder}
          program={program}
          mayChange={mayChange}
          count={programs.length}
        />
      ))}
    </section>
  )
}

function Skeleton() {
  return (
    <ShaderProgressWidget>
      {[1, 2, 3].map(row => (
        <div key={row} className={styles.block} />
      ))}
    </ShaderProgressWidget>
  )
}
