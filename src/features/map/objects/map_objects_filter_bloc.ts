import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import {
  type CategoryNode,
  getLowestLevelCategories,
  isSelectedIn,
  type MapObjectsFilter,
  mergeFullySelectedSubcategories,
} from '../../../models/map_objects/map_object_categories'
import type { MapObjectCategoriesUseCase } from './data/map_object_categories_use_case'
import type { MapObjectsUseCase } from './data/map_objects_use_case'
import { getCurrentTimeWithoutSeconds } from './marker_draft'

interface ObjectsFilterState {
  /** Root of the category tree. Undefined until the categories are loaded. */
  readonly root: CategoryNode | undefined
  /** IDs of the selected categories. Only categories that have no subcategories are listed. */
  readonly chosen: ReadonlySet<string>
  readonly hasDates: boolean
  /**
   * Start and end of the period in local time, such as "2024-05-01T06:30". Initially, these are default values. They
   * are only displayed, and don't limit the filter until the user changes them.
   */
  readonly from: string
  readonly to: string
  readonly chosenEnds: readonly DateEnd[]
}

type DateEnd = 'from' | 'to'
const ends: readonly DateEnd[] = ['from', 'to']

/** What the user has selected on the filter page. It's applied to the map when the page closes. */
export class MapObjectsFilterBloc {
  readonly #state: BehaviorSubject<ObjectsFilterState>
  readonly state: ObservableValue<ObjectsFilterState>
  /** Updates the categories. */
  readonly request = new ServerData<void>(signal => this.#loadCategories(signal), {
    freshForMs: Number.POSITIVE_INFINITY,
    onError: failure => AppLogger.d(`ObjectsFilterBloc: can not fetch categories: ${failure}`),
  })
  #oldest: string | undefined

  constructor(
    private readonly objects: Pick<MapObjectsUseCase, 'filter' | 'setFilter'>,
    private readonly categories: Pick<MapObjectCategoriesUseCase, 'cachedTree' | 'load' | 'oldestObjectDate'>,
  ) {
    const { from, to } = objects.filter.value
    const now = getCurrentTimeWithoutSeconds()
    this.#state = new BehaviorSubject<ObjectsFilterState>({
      root: undefined,
      chosen: new Set(),
      hasDates: from !== undefined || to !== undefined,
      chosenEnds: ends.filter(end => objects.filter.value[end] !== undefined),
      from: from ?? now,
      to: to ?? now,
    })
    this.state = this.#state
    if (categories.cachedTree) this.#show(categories.cachedTree)
    void this.#showOldestDate()
  }

  /**
   * The filter that the user has selected on this page. Until the categories are loaded, this is the map's current
   * filter instead. If the start date is after the end date, both dates are ignored.
   */
  get filter(): MapObjectsFilter {
    const { root, chosen, hasDates, from, to, chosenEnds } = this.#state.value
    if (!root) return this.objects.filter.value
    const categories = mergeFullySelectedSubcategories(root, ({ id }) => chosen.has(id))
    if (!hasDates || from > to) return { categories }
    return { categories, ...(chosenEnds.includes('from') && { from }), ...(chosenEnds.includes('to') && { to }) }
  }

  apply(): void {
    this.objects.setFilter(this.filter)
  }

  choose(kinds: readonly CategoryNode[], isOn: boolean): void {
    const chosen = new Set(this.#state.value.chosen)
    for (const { id } of kinds) {
      if (isOn) chosen.add(id)
      else chosen.delete(id)
    }
    this.#change({ chosen })
  }

  /** Selects or deselects all categories, and resets the dates. */
  chooseAll(isOn: boolean): void {
    const { root } = this.#state.value
    if (root) this.choose(getLowestLevelCategories(root), isOn)
    const now = getCurrentTimeWithoutSeconds()
    this.#change({ hasDates: false, chosenEnds: [], ...(isOn && { from: this.#oldest ?? now, to: now }) })
  }

  setDates(dates: Partial<Pick<ObjectsFilterState, 'hasDates' | 'from' | 'to'>>): void {
    const { chosenEnds } = this.#state.value
    this.#change({ ...dates, chosenEnds: ends.filter(end => end in dates || chosenEnds.includes(end)) })
  }

  dispose(): void {
    this.request.dispose()
    this.#state.complete()
  }

  async #loadCategories(signal: AbortSignal): Promise<void> {
    const current = this.#state.value.root
    const loaded = await this.categories.load(current)
    signal.throwIfAborted()
    if (loaded !== current) this.#show(loaded)
  }

  /** Shows the categories. If the server later sends a newer version of them, the user's selection is kept. */
  #show(root: CategoryNode): void {
    const { root: previousRoot, chosen } = this.#state.value
    const selection = previousRoot
      ? mergeFullySelectedSubcategories(previousRoot, ({ id }) => chosen.has(id))
      : this.objects.filter.value.categories
    const kinds = getLowestLevelCategories(root).filter(leaf => isSelectedIn(leaf, selection))
    this.#change({ root, chosen: new Set(kinds.map(({ id }) => id)) })
  }

  /**
   * Sets the start of the displayed period to the date of the user's oldest object, unless the user has chosen
   * another start.
   */
  async #showOldestDate(): Promise<void> {
    this.#oldest = await this.categories.oldestObjectDate()
    if (this.#oldest && !this.#state.value.chosenEnds.includes('from')) this.#change({ from: this.#oldest })
  }

  #change(change: Partial<ObjectsFilterState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}
