import { Check, Dot } from 'lucide-react'
import { type FormEvent, useId, useRef, useState } from 'react'
import type { SignUpModelEu } from '../../cloud/api_calls/account'
import { AppConfig } from '../../kernel/app_config'
import { useDependency, useRouter } from '../../kernel/page_context'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { CheckBox } from '../../widgets/fields/check_box'
import { FormTextField, focusNextFieldOnEnter, useFormErrorVisibility } from '../../widgets/fields/form_text_field'
import { PasswordField } from '../../widgets/fields/password_field'
import type { PhoneNumberError } from '../../widgets/fields/phone_number'
import { PhoneNumberField } from '../../widgets/fields/phone_number_field'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Icon } from '../../widgets/icons/icon'
import { Button } from '../../widgets/touch/button'
import { termsOfUseRoute } from '../terms/terms_routes'
import styles from './form_page.module.css'
import { PopUpHelpAction } from './pop_up_help_action'
import { signInTexts as texts } from './sign_in_texts'
import { SignUpDraft } from './sign_up_draft'
import signUpStyles from './sign_up_form.module.css'
import { passwordHints, type SignUpFields, validateSignUp } from './sign_up_validation'

interface SignUpFormProps {
  /** The email address that the server has refused because it already has an account. */
  readonly takenEmail: string | undefined
  readonly onCreate: (account: SignUpModelEu) => void
  readonly onLogin: () => void
}

const fieldTestIds: Readonly<Record<keyof SignUpFields, string>> = {
  name: 'first_name',
  lastName: 'last_name',
  email: 'email',
  repeatedEmail: 'confirm_email',
  password: 'password',
  repeatedPassword: 'repeat_password',
}

/** The sign-up form. Its button can always be tapped. If something is missing, a tap marks the fields. */
export function SignUpForm({ takenEmail, onCreate, onLogin }: SignUpFormProps) {
  const id = useId()
  const isEu = AppConfig.phoneRegion === 'eu'
  const draft = useDependency(SignUpDraft)
  const [fields, setFields] = useState(draft.fields)
  const [phone, setPhone] = useState<{ number: string; problem: PhoneNumberError | undefined }>({
    number: draft.phone,
    problem: draft.phone === '' ? 'validatorNonEmpty' : undefined,
  })
  const [isOldEnough, setIsOldEnough] = useState(false)
  const [hasAgreed, setHasAgreed] = useState(false)
  const form = useRef<HTMLFormElement>(null)
  const { wasSubmitted, showMissing } = useFormErrorVisibility(form)

  const problems = validateSignUp(fields)
  const isTaken = takenEmail !== undefined && takenEmail === fields.email
  const areFieldsValid = Object.values(problems).every(problem => problem === undefined) && !isTaken
  const isConsenting = !isEu || (isOldEnough && hasAgreed)
  const isComplete = areFieldsValid && phone.problem === undefined && isConsenting

  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!isComplete) return showMissing()
    const { name, lastName, email, password } = fields
    onCreate({
      name: name.trim(),
      lastName: lastName.trim(),
      email,
      password,
      regionCode: isEu ? 'EU' : 'US',
      mobilePhone: phone.number || undefined,
    })
  }
  const fieldProps = (field: keyof SignUpFields) => ({
    ...getTestIdAttributes(`sign_up_${fieldTestIds[field]}_field`),
    value: fields[field],
    onValue: (value: string) => {
      draft.fields = { ...fields, [field]: value }
      setFields({ ...fields, [field]: value })
    },
    problem: problems[field],
    wasSubmitted,
    enterKeyHint: 'next' as const,
  })
  const email = { type: 'email', autoCapitalize: 'none', spellCheck: false, maxLength: 254 } as const
  const name = { autoCapitalize: 'words', maxLength: 30 } as const
  const buttons = (
    <>
      <Button type="submit" form={id} look="filled" aria-disabled={!isComplete} data-testid="signUp-actionSignUp">
        {texts.actionSignUp}
      </Button>
      <Button onClick={onLogin}>{texts.signUpAlreadyHaveAnAccount}</Button>
    </>
  )
  return (
    <PageFrame title={texts.actionSignUp} actions={<PopUpHelpAction page="signup" />} bottom={isEu && buttons}>
      <form id={id} ref={form} className={styles.form} onSubmit={submit} onKeyDown={focusNextFieldOnEnter} noValidate>
        <FormTextField label={texts.signUpFirstName} autoComplete="given-name" {...name} {...fieldProps('name')} />
        <FormTextField label={texts.signUpLastName} autoComplete="family-name" {...name} {...fieldProps('lastName')} />
        <FormTextField
          label={texts.loginEmail}
          autoComplete="username"
          {...email}
          {...fieldProps('email')}
          error={isTaken ? texts.signUpUserHasAlreadyExits : undefined}
        />
        <FormTextField
          label={texts.signUpConfirmEmail}
          autoComplete="off"
          {...email}
          {...fieldProps('repeatedEmail')}
        />
        <PhoneNumberField
          wasSubmitted={wasSubmitted}
          initialNumber={draft.phone}
          onNumber={(number, problem) => {
            draft.phone = problem ? '' : number
            setPhone({ number, problem })
          }}
        />
        <PasswordField label={texts.loginPassword} autoComplete="new-password" {...fieldProps('password')}>
          <PasswordHints password={fields.password} />
        </PasswordField>
        <PasswordField
          label={texts.signUpReenterPassword}
          autoComplete="new-password"
          {...fieldProps('repeatedPassword')}
          enterKeyHint="done"
        />
        {isEu && (
          <>
            <CheckBox
              label={texts.ageConsentTitle}
              isOn={isOldEnough}
              isMissing={wasSubmitted && !isOldEnough}
              testId="sign_up_age_consent_checkbox"
              onChange={setIsOldEnough}
            />
            <CheckBox
              label={<TermsLabel />}
              isOn={hasAgreed}
              isMissing={wasSubmitted && !hasAgreed}
              testId="sign_up_terms_and_conditions_checkbox"
              onChange={setHasAgreed}
            />
            <p className={`${signUpStyles.missing} ${text.bodySmall}`} aria-live="polite">
              {wasSubmitted && !isConsenting && texts.consentsMissing}
            </p>
          </>
        )}
        <div className={styles.space} />
        {!isEu && buttons}
      </form>
    </PageFrame>
  )
}

const hintKeys = ['numbers', 'capitalLetter', 'letterLength', 'specialCharacters'] as const

/** Shows which password rules are met. */
function PasswordHints({ password }: { readonly password: string }) {
  const hints = passwordHints(password)
  return (
    <ul className={`${signUpStyles.hints} ${text.bodyMedium}`}>
      {hintKeys.map(key => (
        <li key={key} data-kept={hints[key]}>
          <Icon of={hints[key] ? Check : Dot} size={20} />
          {texts.signUpPasswordTextHint[key]}
        </li>
      ))}
    </ul>
  )
}

function TermsLabel() {
  const router = useRouter()
  const link = (label: string) => (
    <button type="button" className={signUpStyles.link} onClick={() => void router.push(termsOfUseRoute)}>
      {label}
    </button>
  )
  return (
    <span>
      {texts.agreeTo} {link(texts.termsAndConditionsTitleShort)} {texts.and} {link(texts.privacyPolicy)}.
    </span>
  )
}
