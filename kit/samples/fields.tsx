/*
 * Shows text, phone, tag, password and choice fields, bound to state that lives in one component.
 * Several controls share a value, so editing one changes another: the camera name is also the
 * password, both notes fields hold the same text, and the check box and the "Notify me" row follow
 * one flag. Headings repeat the stored phone number and the added tags, which makes visible what
 * the fields report.
 */
import { useState } from 'react'
import { CheckBox } from '../../src/widgets/fields/check_box'
import { HintBox } from '../../src/widgets/fields/hint_box'
import { MultilineField } from '../../src/widgets/fields/multiline_field'
import { PasswordField } from '../../src/widgets/fields/password_field'
import { PhoneNumberField } from '../../src/widgets/fields/phone_number_field'
import { CheckboxRow, RadioRow } from '../../src/widgets/fields/radio_and_checkbox_rows'
import { TagField } from '../../src/widgets/fields/tag_field'
import { TextArea } from '../../src/widgets/fields/text_area'
import { TextField } from '../../src/widgets/fields/text_field'
import { LinkRow } from '../../src/widgets/setting_rows/link_row'
import { KitScope } from '../kit_scope'
import { Bleed, State } from '../state'

export const title = 'Fields'

/**
 * Used for the tag suggestions and, with its first two entries, for the radio rows. The first
 * entry is also the one chosen at the start, so it has to stay among those two for a row to begin
 * as chosen.
 */
const animals = ['White-tailed deer', 'Wild boar', 'Coyote', 'Wild turkey', 'Black bear']

export default function Fields() {
  // The invalid and the disabled field show fixed texts but report to the same setter, so typing
  // into the invalid one changes the first field and the password, not itself.
  const [name, setName] = useState('')
  // The text being typed, as opposed to the finished tags in the next state. Suggestions are held
  // back until two characters remain after trimming: "c " counts as one and gives none, "co" hands
  // over the whole list, which isn't narrowed down here.
  const [tag, setTag] = useState('')
  const [added, setAdded] = useState<readonly string[]>([])
  // Both phone fields write here, so the heading shows whichever reported last. The second one
  // gets its number only as an initial value and isn't driven by this state.
  const [phone, setPhone] = useState('')
  const [isOn, setIsOn] = useState(true)
  // Only the page-filling field passes a limit, 500; the growing one edits the same text without
  // it.
  const [notes, setNotes] = useState('')
  const [animal, setAnimal] = useState(animals[0])
  // Makes a new array instead of pushing, because React skips the update when it gets the same
  // array again. Duplicates stay: adding "Coyote" twice lists it twice in the heading.
  const add = (text: string) => setAdded([...added, text])
  return (
    <KitScope>
      <State name={`phone number, stored as "${phone}"`}>
        <PhoneNumberField onNumber={setPhone} />
        <PhoneNumberField initialNumber="+447400123456" onNumber={setPhone} />
      </State>
      <State name={`with suggestions, added: ${added.join(', ')}`}>
        <TagField
          label="Add a tag"
          value={tag}
          onValue={setTag}
          suggestions={tag.trim().length < 2 ? [] : animals}
          onAdd={add}
        />
      </State>
      <State name="text with a hint, invalid, disabled">
        <TextField label="Camera name" value={name} onValue={setName} help="Up to 20 letters" />
        <TextField
          label="Camera name"
          value="CREEK?"
          onValue={setName}
          error="Use letters, digits, blanks, “.”, “-” and “_”."
        />
        <TextField label="Camera name" value="CREEK" onValue={setName} disabled />
      </State>
      <State name="password">
        <PasswordField
          label="Password"
          value={name}
          onValue={setName}
          autoComplete="current-password"
          problem={undefined}
          wasSubmitted={false}
        />
      </State>
      <State name="several lines: growing with the text, filling the page">
        <MultilineField label="Notes" value={notes} onValue={setNotes} />
        <Bleed>
          <TextArea label="Notes" placeholder="What did you see?" value={notes} onValue={setNotes} maxLength={500} />
        </Bleed>
      </State>
      <State name="check box">
        <CheckBox label="Keep me logged in" isOn={isOn} onChange={setIsOn} />
      </State>
      <State name="rows with one or several choices">
        <Bleed>
          {animals.slice(0, 2).map(each => (
            <RadioRow key={each} name="animal" label={each} isOn={each === animal} onChoose={() => setAnimal(each)} />
          ))}
          <CheckboxRow label="Notify me" second="Once a day" isOn={isOn} onChange={setIsOn} />
        </Bleed>
      </State>
      <State name="hints">
        <Bleed>
          <HintBox hint="This camera has no location, so there is no weather for it." />
        </Bleed>
        <Bleed>
          <HintBox
            hint="The camera sends its photos once a day at this time."
            details="Between two uploads it sleeps, which makes its batteries last for months. You can still ask for a photo at any time."
          >
            <LinkRow name="Upload time" value="7:30 AM" onOpen={() => {}} />
          </HintBox>
        </Bleed>
      </State>
    </KitScope>
  )
}
