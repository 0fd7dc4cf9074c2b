import { Footprints, Ruler, Spline, SquareDashed, VectorSquare } from 'lucide-react'
import type { DialogProps } from '../../../kernel/feedback'
import { testAttributes } from '../../../kernel/test_attributes'
import text from '../../../theme/text.module.css'
import { useDialogName } from '../../../widgets/frames/dialog_name'
import { Icon, type IconShape } from '../../../widgets/icons/icon'
import { SettingRow } from '../../../widgets/setting_rows/setting_row'
import styles from './object_sheet.module.css'
import type { DrawingKind } from './tool_form_bloc'
import { toolTexts as texts } from './tool_texts'
import { useTrackTool } from './use_track_tool'

type Tool = DrawingKind | 'walk'

const groups: readonly { readonly title: string; readonly tools: readonly (readonly [Tool, IconShape])[] }[] = [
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
  useDialogName(texts.tools)
  const trackTool = useTrackTool()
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
              testId={testAttributes('map_tool', { value: tool })['data-testid']}
              onOpen={() => choose(tool)}
            />
          ))}
        </section>
      ))}
    </div>
  )
}
