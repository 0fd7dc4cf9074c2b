import { useState } from 'react'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { ChamomileWidget } from '../../widgets/camera_zone_picker/chamomile_widget'
import { EditorDialog } from '../../widgets/frames/editor_dialog'
import { EditableSettingRow, type SettingEditorExtraPanel } from '../../widgets/setting_rows/editable_setting_row'
import { Button } from '../../widgets/touch/button'
import { settingsTexts as texts } from './settings_texts'
import { createSettingAccessors, useDeviceSettingRowProps, useDeviceSettingsContext } from './use_setting'
import styles from './zones.module.css'

/** The directions that a 360° camera watches. */
export function DetectionDirectionsRow() {
  const feedback = useDependency(Feedback)
  const { camera, device } = useDeviceSettingsContext()
  const { zones = [] } = device.factory
  const row = useDeviceSettingRowProps({
    name: texts.activeZones,
    ...createSettingAccessors('activeZones'),
    textOf: chosen => chosen.join(', '),
    copiedAs: 'activeZones',
  })
  return (
    <EditableSettingRow
      {...row}
      edit={(value = zones, panel) =>
        feedback.dialog(
          ActiveZonesDialog,
          { value, zones, direction: camera.rotateAngle, panel },
          { closesOnOutsideTap: false },
        )
      }
    />
  )
}

interface ActiveZones {
  readonly value: readonly number[]
  readonly zones: readonly number[]
  readonly direction: number | undefined
  readonly panel: SettingEditorExtraPanel<readonly number[]> | undefined
}

function ActiveZonesDialog({ argument, close }: DialogProps<ActiveZones, readonly number[]>) {
  const { value, zones, direction, panel } = argument
  const [chosen, setChosen] = useState(value)
  const toggle = (index: number) => {
    const zone = zones[index]
    if (zone === undefined) return
    setChosen(current =>
      current.includes(zone) ? current.filter(each => each !== zone) : [...current, zone].toSorted(),
    )
  }
  return (
    <EditorDialog
      title={texts.activeZones}
      canSave={chosen.length > 0}
      onCancel={() => close()}
      onSave={() => close(chosen)}
    >
      {texts.activeZonesHint}
      <div className={styles.flower}>
        <ChamomileWidget
          labels={zones.map(String)}
          activeIndexes={chosen.map(zone => zones.indexOf(zone))}
          direction={direction}
          onZoneSelected={toggle}
        />
      </div>
      <Button className={styles.all} disabled={chosen.length === zones.length} onClick={() => setChosen(zones)}>
        {texts.watchAll}
      </Button>
      {panel?.view(chosen)}
    </EditorDialog>
  )
}
