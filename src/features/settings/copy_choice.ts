import { BehaviorSubject } from 'rxjs'
import type { CameraSettingsModel, CopyTargets } from '../../domain/devices/settings/multicam_use_case'
import type { Settings } from '../../domain/devices/settings/settings'
import type { SettingsBloc } from './settings_bloc'

type Targets = readonly CameraSettingsModel[]

/** What the user picks in a panel, for the one who opened the editor around it. All are ticked at first. */
export class CopyChoice {
  readonly isOn = new BehaviorSubject(false)
  readonly left = new BehaviorSubject<ReadonlySet<string>>(new Set())

  constructor(
    readonly bloc: Pick<SettingsBloc, 'candidates' | 'loadCandidates' | 'copyTargets'>,
    private readonly setting: Settings,
    /** Hears of each step, and which cameras are ticked then. */
    private readonly track: (event: string, ticked: Targets) => void,
  ) {}

  get matching(): Targets {
    return this.options.matching
  }

  get options(): CopyTargets {
    return this.bloc.copyTargets(this.setting)
  }

  /** None unless the user wants to copy. */
  get targets(): Targets {
    return this.isOn.value ? this.#ticked : []
  }

  turn(willBeOn: boolean): void {
    this.isOn.next(willBeOn)
    this.track(willBeOn ? 'Export Setting Enabled' : 'Export Setting Disabled', this.#ticked)
  }

  /** Leaves out all when none is left out, else none. */
  toggleAll(): void {
    const isAll = this.#ticked.length === this.matching.length
    this.#leaveOut(new Set(isAll ? this.matching.map(({ camera }) => camera.id) : []), !isAll)
  }

  toggle(id: string): void {
    const left = new Set(this.left.value)
    const isTicked = left.delete(id)
    if (!isTicked) left.add(id)
    this.#leaveOut(left, isTicked)
  }

  get #ticked(): Targets {
    return this.matching.filter(({ camera }) => !this.left.value.has(camera.id))
  }

  #leaveOut(left: ReadonlySet<string>, isMore: boolean): void {
    this.left.next(left)
    this.track(isMore ? 'Export Setting_Camera Selected' : 'Export Setting_Camera Deselected', this.#ticked)
  }
}
