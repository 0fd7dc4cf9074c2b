import { BehaviorSubject } from 'rxjs'
import { getMapToolSoilData } from '../../../cloud/api_calls/map_markers_lines_and_areas'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { AppFailure } from '../../../kernel/failure'
import { ServerData } from '../../../kernel/server_data'
import type { Loadable, ObservableValue } from '../../../kernel/state'
import {
  type MapShape,
  type ShapeSoilData,
  type SoilDataModel,
  serializeMapShapeCategory,
} from '../../../models/map_objects/map_shape'
import type { MapObjectsUseCase } from './data/map_objects_use_case'
import { getCurrentTimeWithoutSeconds } from './marker_draft'

interface SoilsState {
  readonly soils: Loadable<ShapeSoilData>
  /** The soil whose details are shown. */
  readonly chosen?: SoilDataModel | undefined
}

/** The soils within an area. */
export class MapAreaSoilsBloc {
  /** Watch it to load the soils in `state`. */
  readonly soils = new ServerData<ShapeSoilData>(
    signal => this.cloud.send(getMapToolSoilData(this.toolId), { signal }),
    { freshForMs: Number.POSITIVE_INFINITY },
  )
  readonly #state = new BehaviorSubject<SoilsState>({ soils: this.soils.value })
  readonly state: ObservableValue<SoilsState> = this.#state
  /**
   * Areas that were sent to the server without a clear response. The next attempt checks whether the server has saved
   * them, to avoid duplicates.
   */
  readonly #attempts = new Map<SoilDataModel, MapShape>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly tools: Pick<MapObjectsUseCase['tools'], 'create'>,
    private readonly toolId: string,
  ) {
    this.soils.changes.subscribe(soils => this.#state.next({ ...this.#state.value, soils }))
  }

  choose(chosen: SoilDataModel | undefined): void {
    this.#state.next({ ...this.#state.value, chosen })
  }

  async save(soil: SoilDataModel): Promise<void> {
    const attempt = this.#attempts.get(soil)
    const tool = attempt ?? createMapAreaFromSoilData(soil)
    try {
      await this.tools.create(tool, attempt && [attempt])
      this.#attempts.delete(soil)
    } catch (error) {
      if (AppFailure.from(error).kind === 'unclear') this.#attempts.set(soil, tool)
      throw error
    }
  }
}

export const createMapAreaFromSoilData = (soil: SoilDataModel): MapShape => ({
  markerId: '',
  name: soil.muName,
  color: soil.color,
  fillColor: soil.color,
  fillOpacity: 0.5,
  size: 1,
  category: serializeMapShapeCategory('area', 'other'),
  shape: soil.wkt,
  mapToolCategory: 'soil',
  soilsList: { lastUpdated: Temporal.Now.instant().toString(), soils: [soil] },
  advancedInfo: {
    observedDate: `${getCurrentTimeWithoutSeconds()}:00`,
    story: '',
    estimatedAge: undefined,
    quantity: undefined,
    weight: undefined,
    weaponUsed: undefined,
    imageInfo: [],
  },
})
