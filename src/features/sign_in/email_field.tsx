import { validateAll } from '../../utils/text_field_validator'
import { ValidatedField } from '../../widgets/fields/validated_field'
import { signInTexts as texts } from './sign_in_texts'

const rules = ['nonEmpty', 'email'] as const

export const isEmail = (text: string): boolean => validateAll(rules, text) === undefined

interface EmailFieldProps {
  readonly value: string
  readonly onValue: (value: string) => void
  readonly error?: string | undefined
  readonly maxLength: number
  /** The label of the Enter key on the phone's keyboard. */
  readonly enterKeyHint: 'next' | 'send'
}

/** The email field of the login and "forgot password" forms. */
export function EmailField({ enterKeyHint, ...rest }: EmailFieldProps) {
  return (
    <ValidatedField
      {...rest}
      label={texts.loginEmail}
      type="email"
      autoComplete="username"
      rules={rules}
      reasons={texts}
      enterKeyHint={enterKeyHint}
      autoCapitalize="none"
      spellCheck={false}
    />
  )
}
