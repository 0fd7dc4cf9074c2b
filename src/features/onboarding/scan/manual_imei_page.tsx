import { type SubmitEvent, useLayoutEffect, useRef, useState } from 'react'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import text from '../../../theme/text.module.css'
import { TextField } from '../../../widgets/fields/text_field'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../../widgets/frames/use_back_navigation_analytics'
import { Button } from '../../../widgets/touch/button'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { getImeiHelpEventNames } from '../onboarding_events'
import { onboardingTexts as texts } from '../onboarding_texts'
import { useSupportDialog } from '../support_dialog'
import {
  CheckImeiUseCase,
  classifyImeiCheckError,
  type ImeiCheckProblem,
  shouldSuggestContactingSupport,
} from './check_imei_use_case'
import { groupCharacters } from './group_characters'
import styles from './manual_imei_page.module.css'

const imeiLength = 15
const maxLength = 20

/** Lets the user type the IMEI if the code can't be scanned. */
export default function ManualImeiPage({ close }: PageProps<void, ActivationModel>) {
  const codes = useDependency(CheckImeiUseCase)
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const askSupport = useSupportDialog()
  const [digits, setDigits] = useState('')
  const [problem, setProblem] = useState<ImeiCheckProblem>()
  const [isChecking, setIsChecking] = useState(false)
  const { field, rememberCaret } = useCaretByDigit()
  useBackNavigationAnalytics(() => analytics.track('typingLeft'))

  const check = async (event: SubmitEvent) => {
    event.preventDefault()
    if (isChecking || digits === '') return
    setIsChecking(true)
    setProblem(undefined)
    try {
      close(await codes.check(digits, true))
    } catch (error) {
      const newProblem = classifyImeiCheckError(error)
      if (newProblem === 'invalidImei') analytics.track('codeRefused')
      setProblem(newProblem)
    }
    setIsChecking(false)
  }
  const hasWrongLength = problem === 'invalidImei' && digits.length !== imeiLength
  return (
    <PageFrame
      title={texts.addDevice}
      bottom={
        <>
          <Button look="filled" type="submit" form="imei" disabled={digits === ''} isWorking={isChecking}>
            {texts.next}
          </Button>
          {shouldSuggestContactingSupport(problem) && !hasWrongLength && (
            <Button onClick={() => void askSupport(step => analytics.track(getImeiHelpEventNames(step)))}>
              {texts.contactSupport}
            </Button>
          )}
        </>
      }
    >
      <form id="imei" className={styles.form} onSubmit={event => void check(event)}>
        <p className={text.bodyLarge}>{texts.numberHint}</p>
        <TextField
          ref={field}
          label={texts.number}
          value={groupCharacters(digits, 3)}
          onValue={value => {
            rememberCaret()
            setProblem(undefined)
            setDigits(value.replace(/\D/g, '').slice(0, maxLength))
          }}
          readOnly={isChecking}
          error={hasWrongLength ? texts.digits(digits.length) : problem && texts.codeProblems[problem]}
          inputMode="numeric"
          autoComplete="off"
          enterKeyHint="go"
          autoFocus
          {...getTestIdAttributes('iemiNumber')}
        />
      </form>
    </PageFrame>
  )
}

/** Keeps the caret behind the edited digit when spaces are added or removed. */
function useCaretByDigit() {
  const field = useRef<HTMLInputElement>(null)
  const digitsBefore = useRef<number>(undefined)
  useLayoutEffect(() => {
    const input = field.current
    if (!input || digitsBefore.current === undefined) return
    let at = 0
    for (let left = digitsBefore.current; left > 0 && at < input.value.length; at++) if (input.value[at] !== ' ') left--
    digitsBefore.current = undefined
    input.setSelectionRange(at, at)
  })
  const rememberCaret = () => {
    const { value = '', selectionStart } = field.current ?? {}
    digitsBefore.current = value.slice(0, selectionStart ?? undefined).replace(/\D/g, '').length
  }
  return { field, rememberCaret }
}
