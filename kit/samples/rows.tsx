import { CreditCard } from 'lucide-react'
import { useState } from 'react'
import { AppFailure } from '../../src/kernel/failure'
import { Feedback } from '../../src/kernel/feedback'
import { useDependency } from '../../src/kernel/page_context'
import { waitMilliseconds } from '../../src/utils/wait_milliseconds'
import { InternalTimePickerDialog } from '../../src/widgets/pickers/time_dialogs'
import { ActionRow } from '../../src/widgets/setting_rows/action_row'
import { ChoiceRow } from '../../src/widgets/setting_rows/choice_row'
import { EditableSettingRow } from '../../src/widgets/setting_rows/editable_setting_row'
import { LinkRow } from '../../src/widgets/setting_rows/link_row'
import { NumberRow } from '../../src/widgets/setting_rows/number_row'
import { SliderRow } from '../../src/widgets/setting_rows/slider_row'
import { SwitchRow } from '../../src/widgets/setting_rows/switch_row'
import { KitScope } from '../kit_scope'
import { Bleed, State } from '../state'

export const title = 'Setting rows'

const refuse = async () => {
  await waitMilliseconds(800)
  throw new AppFailure('refused', 'Simulated error')
}

/** Saves a value after a while, like a server. */
function useSavedValue<T>(first: T) {
  const [value, setValue] = useState(first)
  const onChange = async (next: T) => {
    await waitMilliseconds(1200)
    setValue(next)
  }
  return { value, onChange }
}

/** Setting with a custom editor. */
function Delay() {
  const feedback = useDependency(Feedback)
  const delay = useSavedValue(75)
  const textOf = (seconds: number) => `${Math.floor(seconds / 60)} min ${seconds % 60} sec`
  return (
    <EditableSettingRow
      name="Delay between photos"
      {...delay}
      textOf={textOf}
      edit={value => {
        const range = { title: 'Delay between photos', minValue: 5, maxValue: 600, value, valueText: textOf }
        return feedback.dialog(InternalTimePickerDialog, range)
      }}
    />
  )
}

export default function Rows() {
  const sound = useSavedValue(true)
  const upload = useSavedValue<string>('Every hour')
  const feeding = useSavedValue(8)
  const hopper = useSavedValue(350)
  const sensitivity = useSavedValue(7)
  return (
    <KitScope>
      <State name="saved after a second">
        <Bleed>
          <SwitchRow name="Record sound" isOn={sound.value} onChange={sound.onChange} />
          <SwitchRow
            name="Quick connect"
            hint="The camera answers within a minute. This uses more battery."
            isOn={sound.value}
            onChange={sound.onChange}
          />
          <ChoiceRow
            name="Upload photos"
            {...upload}
            options={['Right away', 'Every hour', 'Twice a day', 'Once a day']}
            textOf={each => each}
            hintOf={each =>
              each === 'Right away' ? 'Photos arrive within minutes. Uses the most battery.' : 'Saves battery.'
            }
          />
          <SliderRow
            name="Sensitivity"
            {...sensitivity}
            min={1}
            max={10}
            textOf={level => (level > 5 ? 'High' : 'Low')}
            longTextOf={String}
            ends={['Low', 'High']}
          />
          <Delay />
          <NumberRow name="Feeding time" {...feeding} min={5} max={60} unit="sec" longUnit="seconds" />
          <NumberRow
            name="Hopper size"
            {...hopper}
            min={100}
            max={1250}
            values={[100, 125, 150, 175, 200, 225, 250, 275, 300, 350, 400, 450, 500, 750, 1000, 1250]}
            unit="lbs"
          />
          <LinkRow name="Payment cards" value="Visa 4242" icon={CreditCard} onOpen={() => {}} />
          <LinkRow name="Help" onOpen={() => {}} />
          <ActionRow name="Memory card" action="Erase" onTap={() => waitMilliseconds(1200)} />
          <ActionRow
            name="Network of the camera"
            value="Verizon"
            action="Change"
            isPending
            onTap={() => waitMilliseconds(1200)}
          />
        </Bleed>
      </State>
      <State name="can’t be saved">
        <Bleed>
          <SwitchRow
            name="Information bar"
            hint="Date and temperature under each photo"
            isOn={false}
            onChange={refuse}
          />
          <ChoiceRow
            name="Photo size"
            value="8 MP"
            options={['4 MP', '8 MP']}
            textOf={each => each}
            onChange={refuse}
            explain={() => 'Your plan doesn’t include this size.'}
          />
        </Bleed>
      </State>
      <State name="can’t be changed, long names">
        <Bleed>
          <SwitchRow name="Buck spotting" isOn isEnabled={false} onChange={refuse} />
          <ChoiceRow
            name="Time zone of the camera at the far end of the old oak meadow"
            value="Mountain time, which is two hours behind"
            options={[]}
            textOf={each => each}
            isEnabled={false}
            onChange={refuse}
          />
        </Bleed>
      </State>
    </KitScope>
  )
}
