import { BehaviorSubject, distinctUntilChanged, filter, map, merge, Subject, switchMap, take, throttle } from 'rxjs'
import * as z from 'zod/mini'
import { getActiveChangedEvents, getChangedEvents } from '../../../cloud/api_calls/device_status_changes'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DisposableResources } from '../../../kernel/disposables'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import {
  ChangedEvent,
  type ChangedType,
  storageProblemStatusEvents,
} from '../../../models/camera/device_status_changes'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { ChannelProvider } from '../../../platform/native_app_bridge'
import { PushNotificationService } from '../../../platform/push_service'
import { defineUserPreference, PreferenceStore } from '../../../storage/preference_store'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { CamerasBloc } from '../cameras_bloc'

/**
 * The current events of each device, such as `lowFeedLevel`, by device ID. Each event is stored with its type,
 * `persistent` or `oneTime`.
 */
const storedEvents = defineUserPreference(
  'bread_crumb_cache',
  z.record(z.string(), z.record(z.string(), z.enum(['persistent', 'oneTime']))),
  {},
)
type StoredEvents = Readonly<z.infer<typeof storedEvents.kind>>

/** Device status events, such as `lowFeedLevel`, that the user has hidden permanently. The keys are device IDs. */
const hiddenEvents = defineUserPreference('bread_crumb_hided', z.record(z.string(), z.array(z.string())), {})

/**
 * Device status events whose badge must stay after the user has seen it, even if the server reports the event as
 * `oneTime`, or if its list of events lacks the event. Most of these events are problems that somebody has to solve.
 */
const alwaysPersistent: readonly ChangedEvent[] = [
  'lowFeedLevel',
  'emptyFeedLevel',
  'feederMotorJam',
  'feederShortCircuit',
  'feederSensorError',
  'feederMeterMountingError',
  'feederMeterRangingFailure',
  'feederNoMotorDetected',
  'feederLowMeterBattery',
  'aiEnabled',
  'sdCard95Full',
  // The badges for storage problems of cameras must stay, too. Otherwise, users could forget such a problem and lose
  // months of photos.
  ...storageProblemStatusEvents,
]

export type StatusEventsByDeviceId = ReadonlyMap<string, readonly ChangedEvent[]>

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  preferences: get(PreferenceStore),
  /** Emits the IDs of the user's devices once they are loaded, and undefined while they are loading or after an error. */
  listed: get(CamerasBloc).container.pipe(
    map(({ status, data }) => (status === 'ready' ? data.cameras.map(({ id }) => id) : undefined)),
  ),
  lifeCycle: get(AppLifeCycle),
  channel: get(ChannelProvider),
  push: get(PushNotificationService),
})

/**
 * Loads the events of devices, such as a low feed level, which the app shows as badges. Persistent events stay as long
 * as the server reports them, one-time events until the user has seen them.
 */
export class BreadCrumbProvider {
  static readonly provided = provideWhileSignedIn(get => new BreadCrumbProvider(dependenciesOf(get)))

  readonly #events: BehaviorSubject<StatusEventsByDeviceId>
  readonly #disposables = new DisposableResources()
  /** Updates the events. If it fails, they stay as they are. */
  readonly request = new ServerData<void>(signal => this.#load(signal), {
    onError: failure => AppLogger.d(`Failed to update bread crumbs ${failure}`),
  })

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    const { preferences, listed, lifeCycle, channel, push } = services
    const stored = preferences.of(storedEvents)
    this.#events = new BehaviorSubject(toEvents(stored.value))
    this.#disposables.add(this.request)
    this.#disposables.add(stored.subscribe(value => this.#events.next(toEvents(value))))
    this.#disposables.add(
      listed.pipe(distinctUntilChanged((previous, ids) => isDeepEqual(previous, ids))).subscribe(ids => {
        if (!ids) return
        this.#retainDevices(ids)
        void this.request.refresh()
      }),
    )
    const nativeCalls = new Subject<void>()
    this.#disposables.add(channel.addHandler({ method: 'breadCrumb', handle: () => nativeCalls.next() }))
    const whenInForeground = () =>
      lifeCycle.state.pipe(
        filter(state => state === 'resumed'),
        take(1),
      )
    this.#disposables.add(
      merge(nativeCalls, push.received)
        .pipe(
          switchMap(whenInForeground),
          // A request that is already running may return the events from before the notification. So it's replaced by
          // a new one. If more notifications arrive during that request, another one follows.
          throttle(() => this.request.reload(), { leading: true, trailing: true }),
        )
        .subscribe(),
    )
  }

  get eventsByDevice(): ObservableValue<StatusEventsByDeviceId> {
    return this.#events
  }

  /**
   * Removes these one-time events from the devices with these IDs, or from all devices if `ids` is undefined. Call
   * this when the user has seen the events. Persistent events stay.
   */
  applyChangedEvents(ids: readonly string[] | undefined, events: readonly ChangedEvent[]): void {
    this.#change(current =>
      mapValues(current, (types, id) =>
        ids && !ids.includes(id)
          ? types
          : pick(types, (type, event) => type !== 'oneTime' || !events.includes(event as ChangedEvent)),
      ),
    )
  }

  /**
   * Permanently hides status events of a device. Otherwise, the device would report an event such as an empty hopper
   * until its cause is gone. Takes effect at the next refresh.
   */
  hideEvents(id: string, events: readonly ChangedEvent[]): void {
    this.services.preferences.change(hiddenEvents, hidden => ({
      ...hidden,
      [id]: [...new Set([...(hidden[id] ?? []), ...events])],
    }))
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #retainDevices(ids: readonly string[]): void {
    this.#change(current => pick(current, (_, id) => ids.includes(id)))
  }

  async #load(signal: AbortSignal): Promise<void> {
    const [kinds, active] = await Promise.all([
      this.services.cloud.send(getChangedEvents(), { signal }),
      this.services.cloud.send(getActiveChangedEvents(), { signal }),
    ])
    // If the user has signed out meanwhile, ignore the response: the next user must not see these events.
    signal.throwIfAborted()
    const types = new Map<ChangedEvent | undefined, ChangedType | undefined>([
      ...kinds.map(({ event, eventType }) => [event, eventType] as const),
      ...alwaysPersistent.map(event => [event, 'persistent'] as const),
    ])
    const reported = new Map(active.map(({ physicalDeviceIdentifier, events }) => [physicalDeviceIdentifier, events]))
    const hidden = this.services.preferences.of(hiddenEvents).value
    this.#change(current => {
      const ids = new Set([...Object.keys(current), ...reported.keys()])
      return Object.fromEntries(
        [...ids].map(id => {
          const unseen = pick(current[id] ?? {}, each => each === 'oneTime')
          const fresh = (reported.get(id) ?? []).flatMap(event => {
            const type = types.get(event)
            const isShown = (type === 'persistent' || type === 'oneTime') && !hidden[id]?.includes(event)
            return isShown ? [[event, type] as const] : []
          })
          return [id, { ...Object.fromEntries(fresh), ...unseen }]
        }),
      )
    })
    // Emit even if the events are the same as before: a camera may have sent another photo.
    this.#events.next(this.#events.value)
  }

  /** Changes the stored events. If the result is the same, nothing is stored, so that the badges don't render again. */
  #change(change: (current: StoredEvents) => StoredEvents): void {
    const current = this.services.preferences.of(storedEvents).value
    const changed = pick(change(current), events => Object.keys(events).length > 0)
    if (!isDeepEqual(current, changed)) this.services.preferences.set(storedEvents, changed)
  }
}

const isChangedEvent = (event: string): event is ChangedEvent =>
  (ChangedEvent.members as readonly string[]).includes(event)

const toEvents = (stored: StoredEvents): StatusEventsByDeviceId =>
  new Map(Object.entries(stored).map(([id, events]) => [id, Object.keys(events).filter(isChangedEvent)]))

const pick = <T>(record: Readonly<Record<string, T>>, isWanted: (value: T, key: string) => boolean) =>
  Object.fromEntries(Object.entries(record).filter(([key, value]) => isWanted(value, key)))

const mapValues = <T>(record: Readonly<Record<string, T>>, change: (value: T, key: string) => T) =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value, key)]))
