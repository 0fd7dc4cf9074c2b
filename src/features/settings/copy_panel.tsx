import { useEffect, useId, useMemo } from 'react'
import { BehaviorSubject } from 'rxjs'
import type { CameraSettingsModel } from '../../domain/devices/settings/multicam_use_case'
import type { Settings } from '../../domain/devices/settings/settings'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import text from '../../theme/text.module.css'
import { CheckRow } from '../../widgets/fields/option_row'
import { Switch } from '../../widgets/fields/switch'
import { ErrorBar } from '../../widgets/states/loadable_view'
import { Ring } from '../../widgets/touch/ring'
import styles from './copy_panel.module.css'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'

/** What the user picks in a panel, for the one who opened the editor around it. */
export class CopyChoice {
  readonly isOn = new BehaviorSubject(false)
  readonly left = new BehaviorSubject<ReadonlySet<string>>(new Set())

  constructor(
    private readonly bloc: SettingsBloc,
    private readonly setting: Settings,
  ) {}

  get matching(): readonly CameraSettingsModel[] {
    return this.bloc.matching(this.setting, this.bloc.candidates.value?.data ?? [])
  }

  /** None unless the user wants to copy. */
  get targets(): readonly CameraSettingsModel[] {
    return this.isOn.value ? this.matching.filter(({ camera }) => !this.left.value.has(camera.id)) : []
  }

  /** Leaves out all when none is left out, else none. */
  toggleAll(): void {
    const isAll = this.targets.length === this.matching.length
    this.left.next(new Set(isAll ? this.matching.map(({ camera }) => camera.id) : []))
  }

  toggle(id: string): void {
    const left = new Set(this.left.value)
    if (!left.delete(id)) left.add(id)
    this.left.next(left)
  }
}

interface CopyPanelProps {
  readonly choice: CopyChoice
  /** What is about to be copied, in words. */
  readonly chosen: string
  readonly presentOf: (target: CameraSettingsModel) => string
  readonly note?: string | undefined
  readonly onStep: (name: string) => void
}

/** Under an editor: which other cameras shall get the same value. They are asked for when the user wants to copy. */
export function CopyPanel({ choice, chosen, presentOf, note, onStep }: CopyPanelProps) {
  const bloc = useInstance(SettingsBloc)
  const isOn = useValue(choice.isOn)
  const left = useValue(choice.left)
  const candidates = useValue(bloc.candidates)
  const id = useId()
  useEffect(() => {
    if (isOn && !bloc.candidates.value) void bloc.loadCandidates()
  }, [isOn, bloc])
  // biome-ignore lint/correctness/useExhaustiveDependencies: which match follows from the candidates
  const matching = useMemo(() => choice.matching, [choice, candidates])

  const targets = matching.filter(({ camera }) => !left.has(camera.id)).length

  const turn = (willBeOn: boolean) => {
    choice.isOn.next(willBeOn)
    onStep(willBeOn ? 'Export Setting Enabled' : 'Export Setting Disabled')
  }
  const toggleAll = (isChosen: boolean) => {
    onStep(isChosen ? 'Export Setting_Camera Selected' : 'Export Setting_Camera Deselected')
    choice.toggleAll()
  }
  const toggle = (camera: string) => {
    onStep(left.has(camera) ? 'Export Setting_Camera Selected' : 'Export Setting_Camera Deselected')
    choice.toggle(camera)
  }
  return (
    <section className={styles.panel} aria-labelledby={id}>
      <label className={styles.title} htmlFor={`${id}_switch`}>
        <span id={id} className={text.bodyLarge}>
          {texts.copyTitle}
        </span>
        <Switch id={`${id}_switch`} isOn={isOn} onChange={turn} data-testid="settings_multicam_toggle" />
      </label>
      {isOn && note && <p className={text.bodyMedium}>{note}</p>}
      {isOn && candidates?.status === 'loading' && !candidates.data && (
        <span className={styles.ring}>
          <Ring />
        </span>
      )}
      {isOn && candidates?.status === 'failed' && (
        <ErrorBar message={texts.copyFailed} onRetry={() => void bloc.loadCandidates()} />
      )}
      {isOn && candidates?.status === 'ready' && matching.length === 0 && (
        <p className={text.bodyMedium}>{texts.copyNobody}</p>
      )}
      {isOn && matching.length > 1 && (
        <CheckRow
          label={texts.copyAll(matching.length)}
          isStrong
          isOn={targets === matching.length}
          isPartly={targets > 0 && targets < matching.length}
          onChange={toggleAll}
        />
      )}
      {isOn &&
        matching.map(target => {
          const { id: camera, name } = target.camera
          const isChosen = !left.has(camera)
          const present = texts.copyNow(presentOf(target))
          return (
            <CheckRow
              key={camera}
              label={name}
              second={isChosen ? `${present}\n${texts.copyNew(chosen)}` : present}
              isOn={isChosen}
              onChange={() => toggle(camera)}
            />
          )
        })}
    </section>
  )
}
