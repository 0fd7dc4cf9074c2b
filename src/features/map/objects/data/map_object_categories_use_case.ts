import * as z from 'zod/mini'
import { getMapObjectCategories, getMapObjectsStats } from '../../../../cloud/api_calls/map_markers_lines_and_areas'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import { AppLogger } from '../../../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../../../kernel/scope'
import {
  buildMapObjectCategoryTree,
  type CategoryNode,
  MapObjectCategoryModel,
  restrictSelection,
} from '../../../../models/map_objects/map_object_categories'
import { defineUserPreference, PreferenceStore } from '../../../../storage/preference_store'
import { isDeepEqual } from '../../../../utils/is_deep_equal'

const storedCategories = defineUserPreference('MapObjectsCategories', z.array(MapObjectCategoryModel), [])
const earliestObject = defineUserPreference('EarliestMapObjectDate', z.nullable(z.string()), null)

/** Loads the categories of map objects. They seldom change, so cached ones are used first. */
export class MapObjectCategoriesUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new MapObjectCategoriesUseCase(get(CloudProvider), get(PreferenceStore)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly preferences: Pick<PreferenceStore, 'of' | 'set'>,
  ) {}

  /** The cached categories. Undefined before the first load. */
  get cachedTree(): CategoryNode | undefined {
    const { value } = this.preferences.of(storedCategories)
    return value.length > 0 ? buildMapObjectCategoryTree(value) : undefined
  }

  /** Loads the categories from the server. If nothing has changed, returns `cachedTree` itself. */
  async load(cachedTree = this.cachedTree): Promise<CategoryNode> {
    const categories = await this.cloud.send(getMapObjectCategories())
    const tree = buildMapObjectCategoryTree(categories)
    if (cachedTree && isDeepEqual(categories, this.preferences.of(storedCategories).value)) return cachedTree
    this.preferences.set(storedCategories, categories)
    return tree
  }

  async restrict(selection: readonly string[], offered: 'markers' | 'tools'): Promise<readonly string[]> {
    if (selection.length === 0) return selection
    return restrictSelection(this.cachedTree ?? (await this.load()), selection, offered)
  }

  /**
   * When the user's oldest object was created, in the phone's time zone. Undefined if there is none or the request
   * fails.
   */
  async oldestObjectDate(): Promise<string | undefined> {
    const cachedDate = this.preferences.of(earliestObject).value
    if (cachedDate) return cachedDate
    try {
      const { oldestMarker } = await this.cloud.send(getMapObjectsStats())
      if (!oldestMarker) return undefined
      const instant = Temporal.Instant.from(oldestMarker.createdDateTime)
      const date = instant
        .toZonedDateTimeISO(Temporal.Now.timeZoneId())
        .toPlainDateTime()
        .toString({ smallestUnit: 'minute' })
      this.preferences.set(earliestObject, date)
      return date
    } catch (error) {
      AppLogger.d(`FiltersMapBloc: Cannot load oldest map object date: ${error}`)
      return undefined
    }
  }
}
