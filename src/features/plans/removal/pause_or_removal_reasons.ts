import type { OffboardActionType } from '../plans_routes'
import { plansTexts } from '../plans_texts'

const texts = plansTexts.surveyReasons

/**
 * The reasons that users can give when they pause a plan or remove a device. `code` identifies the reason on the
 * server. Reasons without `isForPause` are only offered when a device is removed.
 */
const reasons = [
  { code: 9, text: texts.replacing },
  { code: 8, text: texts.readdForIssueResolution },
  { code: 1, text: texts.appIssues, isForPause: true },
  { code: 2, text: texts.unhappyWithCameraPerformance, isForPause: true },
  { code: 0, text: texts.cameraStoppedWorking, isForPause: true },
  { code: 3, text: texts.seasonEnded, isForPause: true },
  { code: 6, text: texts.soldCamera },
  { code: 4, text: texts.affordabilityIssues, isForPause: true },
  { code: 7, text: texts.usingCompetitorCamera },
  { code: 5, text: texts.unhappyWithCustomerService, isForPause: true },
] as const

export const getPauseOrRemovalReasonText = (code: number): string =>
  reasons.find(reason => reason.code === code)?.text ?? ''

export const getPauseOrRemovalReasons = (action: OffboardActionType) =>
  action === 'deviceRemoval' ? reasons : reasons.filter(reason => 'isForPause' in reason)
