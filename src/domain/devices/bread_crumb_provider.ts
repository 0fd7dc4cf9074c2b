import { BehaviorSubject, distinctUntilChanged, map, type Observable } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getActiveChangedEvents, getChangedEvents } from '../../cloud/operations/devices'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { FreshLoad } from '../../kernel/fresh_load'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { ChangedEvent, type ChangedType, storageTroubles } from '../../models/camera/changed_event'
import { ChannelProvider } from '../../platform/channel_provider'
import { LifeCycle } from '../../platform/life_cycle'
import { Choices, userChoice } from '../../storage/choices'
import { sameValue } from '../../utils/same_value'
import { CamerasBloc } from './cameras_bloc'

/** How long each event of each device stays. */
const crumbs = userChoice(
  'bread_crumb_cache',
  z.record(z.string(), z.record(z.string(), z.enum(['persistent', 'oneTime']))),
  {},
)
type Crumbs = Readonly<z.infer<typeof crumbs.kind>>

/** What the user never wants to see again, by device. */
const hiddenCrumbs = userChoice('bread_crumb_hided', z.record(z.string(), z.array(z.string())), {})

/** These tell how a device is, whatever the cloud calls them. */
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
  // A season of photos is lost where these are forgotten once they were told.
  ...storageTroubles,
]

export type EventsByDevice = ReadonlyMap<string, readonly ChangedEvent[]>

/**
 * What has changed on the devices and isn't settled or seen yet; the marks all over the app show it. Most events go with
 * the cloud's next answer without them, some stay until the user has looked.
 */
export class BreadCrumbProvider {
  static readonly provided = inHome(get => {
    const listed = get(CamerasBloc).container.pipe(
      map(({ status, data }) => (status === 'ready' ? data.cameras.map(({ id }) => id) : undefined)),
    )
    return new BreadCrumbProvider(get(CloudProvider), get(Choices), listed, get(LifeCycle), get(ChannelProvider))
  })

  readonly #events: BehaviorSubject<EventsByDevice>
  readonly #opened = new Disposables()
  readonly #load = new FreshLoad(signal => this.#refresh(signal))

  constructor(
    private readonly cloud: CloudProvider,
    private readonly choices: Choices,
    /** The user's devices after each answer of the cloud; undefined while one is awaited. */
    listed: Observable<readonly string[] | undefined>,
    lifeCycle: LifeCycle,
    channel: ChannelProvider,
  ) {
    const stored = choices.of(crumbs)
    this.#events = new BehaviorSubject(toEvents(stored.value))
    this.#opened.add(this.#load)
    this.#opened.add(stored.subscribe(value => this.#events.next(toEvents(value))))
    this.#opened.add(
      listed.pipe(distinctUntilChanged((former, ids) => sameValue(former, ids))).subscribe(ids => {
        if (!ids) return
        this.#retainDevices(ids)
        void this.refresh()
      }),
    )
    let isDue = false
    const refreshWhenSeen = () => {
      if (!isDue || lifeCycle.state.value !== 'resumed') return
      isDue = false
      void this.refresh()
    }
    this.#opened.add(lifeCycle.state.subscribe(refreshWhenSeen))
    this.#opened.add(
      channel.addHandler({
        method: 'breadCrumb',
        handle: () => {
          isDue = true
          refreshWhenSeen()
        },
      }),
    )
  }

  /** By the devices' ids. */
  get eventsByDevice(): Value<EventsByDevice> {
    return this.#events
  }

  /** Never fails: without an answer the marks stay as they were. */
  refresh(): Promise<void> {
    return this.#load.run()
  }

  /** The user has seen these events, of some devices or of all. What tells how a device is stays. */
  applyChangedEvents(ids: readonly string[] | undefined, events: readonly ChangedEvent[]): void {
    this.#change(known =>
      mapValues(known, (kept, id) =>
        ids && !ids.includes(id)
          ? kept
          : pick(kept, (stays, event) => stays !== 'oneTime' || !events.includes(event as ChangedEvent)),
      ),
    )
  }

  /** From the next answer on the user isn't bothered with these any more. */
  hideEvents(id: string, events: readonly ChangedEvent[]): void {
    this.choices.change(hiddenCrumbs, hidden => ({ ...hidden, [id]: [...new Set([...(hidden[id] ?? []), ...events])] }))
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #retainDevices(ids: readonly string[]): void {
    this.#change(known => pick(known, (_, id) => ids.includes(id)))
  }

  async #refresh(signal: AbortSignal): Promise<'ready' | 'failed'> {
    try {
      const [kinds, active] = await Promise.all([
        this.cloud.send(getChangedEvents(), { signal }),
        this.cloud.send(getActiveChangedEvents(), { signal }),
      ])
      // The user may have left: the next one must not find these.
      if (signal.aborted) return 'failed'
      const stays = new Map<ChangedEvent | undefined, ChangedType | undefined>([
        ...kinds.map(({ event, eventType }) => [event, eventType] as const),
        ...alwaysPersistent.map(event => [event, 'persistent'] as const),
      ])
      const told = new Map(active.map(({ physicalDeviceIdentifier, events }) => [physicalDeviceIdentifier, events]))
      const hidden = this.choices.of(hiddenCrumbs).value
      this.#change(known => {
        const ids = new Set([...Object.keys(known), ...told.keys()])
        return Object.fromEntries(
          [...ids].map(id => {
            const unseen = pick(known[id] ?? {}, each => each === 'oneTime')
            const fresh = (told.get(id) ?? []).flatMap(event => {
              const type = stays.get(event)
              const isShown = (type === 'persistent' || type === 'oneTime') && !hidden[id]?.includes(event)
              return isShown ? [[event, type] as const] : []
            })
            return [id, { ...Object.fromEntries(fresh), ...unseen }]
          }),
        )
      })
      return 'ready'
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`Failed to update bread crumbs ${error}`)
      return 'failed'
    }
  }

  /** Nobody has to draw anything again when nothing has changed. */
  #change(change: (known: Crumbs) => Crumbs): void {
    const known = this.choices.of(crumbs).value
    const changed = pick(change(known), events => Object.keys(events).length > 0)
    if (!sameValue(known, changed)) this.choices.set(crumbs, changed)
  }
}

const isKnown = (event: string): event is ChangedEvent => (ChangedEvent.members as readonly string[]).includes(event)

const toEvents = (stored: Crumbs): EventsByDevice =>
  new Map(Object.entries(stored).map(([id, events]) => [id, Object.keys(events).filter(isKnown)]))

const pick = <T>(record: Readonly<Record<string, T>>, isWanted: (value: T, key: string) => boolean) =>
  Object.fromEntries(Object.entries(record).filter(([key, value]) => isWanted(value, key)))

const mapValues = <T>(record: Readonly<Record<string, T>>, change: (value: T, key: string) => T) =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value, key)]))
