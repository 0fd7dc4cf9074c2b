import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../touch/button'
import { CheckedField, type CheckedFieldProps } from './checked_field'
import { fieldTexts as texts } from './field_texts'

interface PasswordFieldProps extends Omit<CheckedFieldProps, 'type' | 'end' | 'autoComplete'> {
  /** By which the phone knows what to fill in, and whether there is something to remember. */
  readonly autoComplete: 'current-password' | 'new-password'
}

const longest = 50

/** A password, hidden until its owner wants to see what they have typed. */
export function PasswordField(props: PasswordFieldProps) {
  const [isShown, setIsShown] = useState(false)
  return (
    <CheckedField
      {...props}
      type={isShown ? 'text' : 'password'}
      maxLength={longest}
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
