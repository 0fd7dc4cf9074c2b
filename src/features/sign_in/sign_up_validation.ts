import { containsSpecialCharacter, validateAll } from '../../utils/text_field_validator'
import { signInTexts as texts } from './sign_in_texts'

export interface SignUpFields {
  readonly name: string
  readonly lastName: string
  readonly email: string
  readonly repeatedEmail: string
  readonly password: string
  readonly repeatedPassword: string
}

type Problems = Readonly<Record<keyof SignUpFields, string | undefined>>

/** Returns an error message for each invalid field. */
export function validateSignUp(fields: SignUpFields): Problems {
  const { name, lastName, email, repeatedEmail, password, repeatedPassword } = fields
  return {
    name: nameProblem(name),
    lastName: nameProblem(lastName),
    email: messageOf(validateAll(['nonEmpty', 'email'], email)),
    repeatedEmail: repeatedEmail === email ? undefined : texts.validatorEmailsDiffer,
    password: messageOf(validateAll(['nonEmpty', 'password'], password)),
    repeatedPassword: repeatedPassword === password ? undefined : texts.validatorPasswordsDiffer,
  }
}

function nameProblem(typed: string): string | undefined {
  const name = typed.trim()
  if (name === '') return texts.validatorNonEmpty
  if ([...name].length < 2) return texts.validatorNameMinCharactersCount
  if (containsSpecialCharacter(name.at(0) ?? '') || containsSpecialCharacter(name.at(-1) ?? '')) {
    return texts.validatorNameSpecialCharactersAtStartOrEnd
  }
  return messageOf(validateAll(['name'], name))
}

const messages = {
  validatorNonEmpty: texts.validatorNonEmpty,
  validatorEmail: texts.validatorEmail,
  validatorPassword: texts.validatorPassword,
  validatorName: texts.validatorName,
} as const

const messageOf = (reason: string | undefined): string | undefined => messages[reason as keyof typeof messages]

/** Which password rules are met. A valid password meets all of them. */
export const passwordHints = (password: string) => ({
  numbers: /\d/.test(password),
  capitalLetter: /[A-Z]/.test(password),
  letterLength: password.length >= 8,
  specialCharacters: containsSpecialCharacter(password),
})
