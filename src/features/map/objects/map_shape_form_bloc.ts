import { BehaviorSubject } from 'rxjs'
import { AppFailure } from '../../../kernel/failure'
import type { ObservableValue } from '../../../kernel/state'
import { recordedWalkPathColors } from '../../../models/map_objects/argb_color'
import {
  getMapShapeColors,
  getMapShapeKind,
  getMapShapeSubtype,
  getMapShapeSubtypeColors,
  type MapShape,
  type MapShapeCreationMethod,
  type MapShapeKind,
  type MapShapePoints,
  type MapShapeSubtype,
  serializeMapShapeCategory,
} from '../../../models/map_objects/map_shape'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { AbortableTask } from './abortable_task'
import type { MapObjectsUseCase } from './data/map_objects_use_case'
import { mapShapeTexts } from './map_shape_texts'
import { getCurrentTimeWithoutSeconds, getTimeWithoutSeconds } from './marker_draft'
import {
  handleMapObjectDeletionConflict,
  isSaveOutcomeUnknown,
  MapObjectDeletedElsewhereError,
} from './marker_form_bloc'

/** Kinds of drawings on the map. `distance` and `measuredArea` only measure, and aren't saved as map objects. */
export const mapDrawingTypes = ['line', 'area', 'distance', 'measuredArea'] as const
export type MapDrawingType = (typeof mapDrawingTypes)[number]

interface ToolDraft {
  readonly name: string
  readonly story: string
  /** Local time without seconds, such as "2024-05-01T06:30". */
  readonly observedAt: string
  readonly subtype: MapShapeSubtype
  /**
   * The color of the line or area. The user can only choose it for recorded paths and for areas that show a type of
   * soil. Other lines and areas get the color of their subtype.
   */
  readonly color: string
  readonly fillColor: string
  readonly fillOpacity: number
}

export const savableMapShapeTypes = ['line', 'area', 'walk'] as const

/** A new drawing or recorded path. */
export interface NewMapShape {
  readonly shape: MapShapePoints
  readonly drawing: (typeof savableMapShapeTypes)[number]
}

/** Form data that is stored on the phone. Restores the form if the app was closed before the user saved. */
export interface UnsavedMapShape {
  readonly source: MapShape | NewMapShape
  readonly draft: ToolDraft
  /**
   * Versions of the object that were sent to the server without a clear response. The server may have saved one of
   * them, so the next save checks this first.
   */
  readonly attempts: readonly MapShape[]
}

const defaultOpacity = 0.5

/** State of the form for a new or saved line or area. */
export class MapShapeFormBloc {
  readonly kind: MapShapeKind
  readonly category: MapShapeCreationMethod
  readonly #draft: BehaviorSubject<ToolDraft>
  readonly draft: ObservableValue<ToolDraft>
  #source: UnsavedMapShape['source']
  #baseDraft: ToolDraft
  readonly #saving = new AbortableTask(signal => this.#save(signal))
  /** The promise of the save that is running. Undefined if there is none. */
  readonly saving: ObservableValue<Promise<MapShape> | undefined> = this.#saving.running
  #attempts: readonly MapShape[]
  #isSaved = false

  /** `storeWork` stores the current state of the form on the phone. */
  constructor(
    private readonly tools: Pick<MapObjectsUseCase['tools'], 'create' | 'update' | 'delete' | 'findNewerVersion'>,
    source: UnsavedMapShape['source'],
    stored?: UnsavedMapShape,
    private readonly storeWork: () => Promise<unknown> = async () => {},
  ) {
    const isNew = 'drawing' in source
    this.#source = source
    this.kind = isNew ? (source.drawing === 'area' ? 'area' : 'line') : (getMapShapeKind(source) ?? 'line')
    this.category = isNew ? (source.drawing === 'walk' ? 'trackPath' : 'other') : source.mapToolCategory
    this.#baseDraft = toolDraftOf(source, this.kind)
    this.#draft = new BehaviorSubject(stored?.draft ?? this.#baseDraft)
    this.#attempts = stored?.attempts ?? []
    this.draft = this.#draft
  }

  /** The object as the server has it. Undefined for a new one. */
  get savedTool(): MapShape | undefined {
    return 'drawing' in this.#source ? undefined : this.#source
  }

  get shape(): MapShapePoints {
    return this.#source.shape
  }

  get unsaved(): UnsavedMapShape {
    return { source: this.#source, draft: this.#draft.value, attempts: this.#attempts }
  }

  get isWalk(): boolean {
    return this.category === 'trackPath'
  }

  /** Whether the user would lose something if the form closed, such as a new drawing. */
  get hasChanges(): boolean {
    return !this.#isSaved && (!this.savedTool || !isDeepEqual(this.#draft.value, this.#baseDraft))
  }

  get isSaved(): boolean {
    return this.#isSaved
  }

  /** Whether the server may have saved the object although the app got no clear response. */
  get mayBeSaved(): boolean {
    return !this.#isSaved && this.#attempts.length > 0
  }

  /** Whether the user still has to enter a name. Only recorded paths need one, so that the user can find them again. */
  get isNameMissing(): boolean {
    return this.isWalk && this.#draft.value.name.trim() === ''
  }

  change(fields: Partial<ToolDraft>): void {
    this.#draft.next({ ...this.#draft.value, ...fields })
  }

  /**
   * The line or area with the user's changes. The map shows it while the user edits the form, and the next save sends
   * it to the server.
   */
  get tool(): MapShape {
    const draft = this.#draft.value
    const hasOwnColors = this.category !== 'other'
    const colors = hasOwnColors
      ? draft
      : { ...draft, ...getMapShapeSubtypeColors(this.kind, draft.subtype), fillOpacity: defaultOpacity }
    return {
      markerId: this.savedTool?.markerId ?? '',
      name: draft.name.trim() || this.savedTool?.name || mapShapeTexts.defaultName[this.kind],
      color: colors.color,
      fillColor: colors.fillColor,
      fillOpacity: colors.fillOpacity,
      // Unless the user has changed the subtype, send the category back unchanged. If this version of the app doesn't
      // know the category, `serializeMapShapeCategory` would replace it with a different one.
      category:
        this.savedTool && draft.subtype === this.#baseDraft.subtype
          ? this.savedTool.category
          : serializeMapShapeCategory(this.kind, draft.subtype),
      shape: this.shape,
      size: this.savedTool?.size ?? 1,
      mapToolCategory: this.category,
      soilsList: this.savedTool?.soilsList,
      advancedInfo: {
        estimatedAge: undefined,
        quantity: undefined,
        weight: undefined,
        weaponUsed: undefined,
        imageInfo: [],
        ...this.savedTool?.advancedInfo,
        observedDate: `${draft.observedAt}:00`,
        story: draft.story,
      },
    }
  }

  /** Saves the object. Calls during a save return the promise of that save. */
  save(): Promise<MapShape> {
    return this.#saving.run()
  }

  stopSaving(): void {
    this.#saving.stop()
  }

  async #save(signal: AbortSignal): Promise<MapShape> {
    const { tool } = this
    const attempts = this.#attempts
    // Stores what is about to be sent. If the app is closed during the request, the next save can then check whether
    // the server has saved the object.
    this.#attempts = [...attempts, tool]
    this.change({})
    await this.storeWork()
    const { savedTool } = this
    const sending = savedTool?.markerId
      ? this.tools.update(tool, attempts, signal)
      : this.tools.create(tool, attempts, signal)
    const saved = await sending.catch(async error => {
      const failure = AppFailure.from(error)
      if (!isSaveOutcomeUnknown(failure)) this.#attempts = attempts
      if (!savedTool || !failure.isNotFound) throw error
      return this.#mergeNewerVersion(savedTool, failure)
    })
    if (!saved) return this.#save(signal)
    this.#isSaved = true
    this.change({})
    await this.storeWork()
    return saved
  }

  /**
   * Handles a change by another phone: finds the new version of the object and applies the user's changes to it.
   * Resolves when the save can be repeated.
   */
  async #mergeNewerVersion(savedTool: MapShape, failure: AppFailure): Promise<undefined> {
    const found = await this.tools.findNewerVersion(savedTool)
    if (!found) throw new MapObjectDeletedElsewhereError(failure)
    if (found.markerId === savedTool.markerId) throw failure
    const previousBase = this.#baseDraft
    this.#source = found
    this.#baseDraft = toolDraftOf(found, this.kind)
    const changed = Object.entries(this.#draft.value).filter(
      ([key, value]) => value !== previousBase[key as keyof ToolDraft],
    )
    this.#draft.next({ ...this.#baseDraft, ...Object.fromEntries(changed) })
    return undefined
  }

  /** Makes the next save create a new object. Call this if another phone has deleted the old one. */
  convertToNew(): void {
    const { savedTool } = this
    if (!savedTool) return
    this.#attempts = []
    this.#source = { ...savedTool, markerId: '' }
    this.change({})
  }

  async delete(): Promise<void> {
    const { savedTool } = this
    if (!savedTool?.markerId) return
    const deleting = this.tools.delete(savedTool, this.#attempts)
    await deleting.catch(error =>
      handleMapObjectDeletionConflict(error, failure => this.#mergeNewerVersion(savedTool, failure)),
    )
  }

  dispose(): void {
    this.#draft.complete()
  }
}

function toolDraftOf(source: UnsavedMapShape['source'], kind: MapShapeKind): ToolDraft {
  const isNew = 'drawing' in source
  const subtype = isNew
    ? ({ line: 'other', area: 'boundary', walk: 'path' } as const)[source.drawing]
    : getMapShapeSubtype(source)
  const info = isNew ? undefined : source.advancedInfo
  return {
    name: isNew ? '' : source.name,
    story: info?.story ?? '',
    observedAt: getTimeWithoutSeconds(info?.observedDate) ?? getCurrentTimeWithoutSeconds(),
    subtype,
    ...(isNew ? getMapShapeSubtypeColors(kind, subtype) : getMapShapeColors(source)),
    ...(isNew && source.drawing === 'walk' && { color: recordedWalkPathColors[0] }),
    fillOpacity: (isNew ? undefined : source.fillOpacity) ?? defaultOpacity,
  }
}
