import { BehaviorSubject, NEVER } from 'rxjs'
import type { LoadingConditions } from '../kernel/server_data'

/** For `watch` in tests: the app stays online and in the foreground. */
export const onlineInForeground: LoadingConditions = {
  lifeCycle: { state: new BehaviorSubject('resumed' as const) },
  connectivity: { online: new BehaviorSubject(true), reconnects: NEVER },
}
