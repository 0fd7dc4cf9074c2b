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
  /** What the key in the corner of the phone's keyboard leads to. */
  readonly enterKeyHint: 'next' | 'send'
}

/** Where someone who isn't signed in says who they are. */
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
