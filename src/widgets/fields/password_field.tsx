import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../touch/button'
import { fieldTexts as texts } from './field_texts'
import { FormTextField, type FormTextFieldProps } from './form_text_field'

interface PasswordFieldProps extends Omit<FormTextFieldProps, 'type' | 'end' | 'autoComplete'> {
  /** Tells the phone's password manager whether to fill in a password or to offer to save it. */
  readonly autoComplete: 'current-password' | 'new-password'
}

const maxCharacters = 50

/** Password field with a button that shows the password. */
export function PasswordField(props: PasswordFieldProps) {
  const [isShown, setIsShown] = useState(false)
  return (
    <FormTextField
      {...props}
      type={isShown ? 'text' : 'password'}
      maxLength={maxCharacters}
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      end={
        <IconButton
          icon={isShown ? Eye : EyeOff}
          aria-label={isShown ? texts.hidePassword : texts.showPassword}
          onClick={() => setIsShown(!isShown)}
        />
      }
    />
  )
}
