import { Footprints, Ruler, Spline, SquareDashed, VectorSquare } from 'lucide-react'
import type { DialogProps } from '../../../kernel/feedback'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import text from '../../../theme/text.module.css'
import { useDialogAccessibleName } from '../../../widgets/frames/dialog_accessible_name'
import { Icon, type IconComponent } from '../../../widgets/icons/icon'
import { SettingRow } from '../../../widgets/setting_rows/setting_row'
import type { MapDrawingType } from './map_shape_form_bloc'
import { mapShapeTexts as texts } from './map_shape_texts'
import styles from './object_sheet.module.css'
import { useMapShapeAnalytics } from './use_map_shape_analytics'

type Tool = MapDrawingType | 'walk'

const groups: readonly { readonly title: string; readonly tools: readonly (readonly [Tool, IconComponent])[] }[] = [
  {
    title: texts.draw,
    tools: [
      ['area', VectorSquare],
      ['line', Spline],
      ['walk', Footprints],
    ],
  },
  {
    title: texts.measure,
    tools: [
      ['measuredArea', SquareDashed],
      ['distance', Ruler],
    ],
  },
]

/** Selects what to draw or measure on the map. */
export default function DrawingToolsSheet({ close }: DialogProps<void, Tool>) {
  useDialogAccessibleName(texts.tools)
  const trackTool = useMapShapeAnalytics()
  const choose = (tool: Tool) => {
    if (tool === 'line') trackTool('Map Tools_Create Line')
    close(tool)
  }
  return (
    <div>
      {groups.map(({ title, tools }) => (
        <section key={title}>
          <h2 className={`${styles.heading} ${text.titleMedium}`}>{title}</h2>
          {tools.map(([tool, icon]) => (
            <SettingRow
              key={tool}
              name={texts.drawings[tool]}
              hint={texts.drawingHints[tool]}
              lead={<Icon of={icon} />}
              testId={getTestIdAttributes('map_tool', { value: tool })['data-testid']}
              onOpen={() => choose(tool)}
            />
          ))}
        </section>
      ))}
    </div>
  )
}
