import { ChevronDown } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { AppConfig } from '../../kernel/app_config'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { phoneMask } from '../../utils/phone_countries'
import { phoneTimeZone } from '../../utils/phone_time_zone'
import { countryOfTimeZone } from '../../utils/time_zone_countries'
import { Icon } from '../icons/icon'
import { CountryDialog } from './country_dialog'
import { fieldTexts as texts } from './field_texts'
import { Flag } from './flag'
import styles from './phone_field.module.css'
import {
  defaultPhoneCountry,
  dialCodeOf,
  digitsOf,
  enterPhone,
  type PhoneEntry,
  type PhoneProblem,
  phoneProblem,
  readPhone,
  writePhone,
} from './phone_number'
import { TextField } from './text_field'

interface PhoneFieldProps {
  /** A stored number, with which the field starts. */
  readonly initialNumber?: string | undefined
  /** Gets the whole number, "+14155552671" or the empty text, and what is wrong with it. */
  readonly onNumber: (number: string, problem: PhoneProblem | undefined) => void
  /** Nothing is said of an empty field. */
  readonly isOptional?: boolean
  /** The user wants to go on: then a number that is missing is missed. */
  readonly isAsked?: boolean
}

/** A phone number in its country's own grouping. Brings the rules of all countries: load it with its page. */
export function PhoneField({ initialNumber = '', onNumber, isOptional = false, isAsked = false }: PhoneFieldProps) {
  const feedback = useInstance(Feedback)
  const input = useRef<HTMLInputElement>(null)
  const caret = useRef<number>(undefined)
  const [wasLeft, setWasLeft] = useState(false)
  const [entry, setEntry] = useState<PhoneEntry>(
    () => readPhone(initialNumber) ?? enterPhone(initialNumber, ownCountry()),
  )
  const problem = phoneProblem(entry)
  const isWrong = (wasLeft || isAsked) && problem !== undefined && !(isOptional && problem === 'validatorNonEmpty')

  const show = (next: PhoneEntry) => {
    setEntry(next)
    onNumber(writePhone(next), phoneProblem(next))
  }
  const type = (typed: string) => {
    const at = input.current?.selectionStart ?? typed.length
    const before = digitsOf(typed.slice(0, at))
    const after = digitsOf(typed.slice(at))
    // Who deletes a bracket or a blank means the digit before it. Whole numbers put in anew lack them all.
    const isStuck = typed.length === entry.text.length - 1 && before + after === digitsOf(entry.text)
    const kept = isStuck ? before.slice(0, -1) : before
    caret.current = after === '' ? undefined : kept.length
    show(enterPhone(isStuck ? kept + after : typed, entry.country))
  }
  const chooseCountry = async () => {
    const country = await feedback.dialog(CountryDialog, { region: AppConfig.phoneRegion, chosen: entry.country })
    if (country) show(enterPhone(entry.text, country))
  }
  // The grouping moves what stands behind the caret; it stays after the same digit.
  useLayoutEffect(() => {
    const at = caret.current
    caret.current = undefined
    if (at === undefined || document.activeElement !== input.current) return
    const place = placeAfterDigit(entry.text, at)
    input.current?.setSelectionRange(place, place)
  }, [entry])

  return (
    <div className={styles.row}>
      <button
        type="button"
        className={styles.country}
        onClick={() => void chooseCountry()}
        {...marked('phone_number_country_selector', { says: texts.country(nameOf(entry.country)) })}
      >
        <Flag country={entry.country} />
        <Icon of={ChevronDown} />
      </button>
      <div className={styles.number}>
        <TextField
          ref={input}
          label={texts.phoneNumber}
          type="tel"
          autoComplete="tel"
          start={entry.text.startsWith('+') ? undefined : dialCodeOf(entry.country)}
          placeholder={phoneMask(entry.country)}
          value={entry.text}
          onValue={type}
          onBlur={() => setWasLeft(true)}
          error={isWrong ? texts[problem] : undefined}
          {...marked('phone_number_field')}
        />
      </div>
    </div>
  )
}

const ownCountry = () => defaultPhoneCountry(AppConfig.phoneRegion, countryOfTimeZone(phoneTimeZone()))

const nameOf = (country: string): string => new Intl.DisplayNames('en', { type: 'region' }).of(country) ?? country

function placeAfterDigit(text: string, count: number): number {
  let place = 0
  for (let left = count; left > 0 && place < text.length; place++) if (/\d/.test(text.charAt(place))) left--
  return place
}
