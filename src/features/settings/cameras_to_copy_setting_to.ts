import { BehaviorSubject } from 'rxjs'
import type {
  CameraSettingsModel,
  SettingCopyTargets,
} from '../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import type { Settings } from '../../domain/devices/settings/settings'
import type { SettingsBloc } from './settings_bloc'

type Targets = readonly CameraSettingsModel[]

/** Whether and to which cameras the user wants to copy a setting. At first, all possible cameras are selected. */
export class CamerasToCopySettingTo {
  readonly isOn = new BehaviorSubject(false)
  readonly deselected = new BehaviorSubject<ReadonlySet<string>>(new Set())

  constructor(
    readonly bloc: Pick<SettingsBloc, 'candidates' | 'copyTargets'>,
    private readonly setting: Settings,
    /** Called after each change, with the cameras that are selected now. */
    private readonly track: (event: string, selected: Targets) => void,
  ) {}

  get matching(): Targets {
    return this.options.matching
  }

  get options(): SettingCopyTargets {
    return this.bloc.copyTargets(this.setting)
  }

  /** The cameras to copy to. Empty if copying is off. */
  get targets(): Targets {
    return this.isOn.value ? this.#selected : []
  }

  setOn(willBeOn: boolean): void {
    this.isOn.next(willBeOn)
    this.track(willBeOn ? 'Export Setting Enabled' : 'Export Setting Disabled', this.#selected)
  }

  /** Deselects all cameras if all are selected, otherwise selects all. */
  toggleAll(): void {
    const isAll = this.#selected.length === this.matching.length
    this.#setDeselected(new Set(isAll ? this.matching.map(({ camera }) => camera.id) : []), !isAll)
  }

  toggle(id: string): void {
    const deselected = new Set(this.deselected.value)
    const isSelected = deselected.delete(id)
    if (!isSelected) deselected.add(id)
    this.#setDeselected(deselected, isSelected)
  }

  get #selected(): Targets {
    return this.matching.filter(({ camera }) => !this.deselected.value.has(camera.id))
  }

  #setDeselected(deselected: ReadonlySet<string>, wasSelected: boolean): void {
    this.deselected.next(deselected)
    this.track(wasSelected ? 'Export Setting_Camera Selected' : 'Export Setting_Camera Deselected', this.#selected)
  }
}
