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

/** What is wrong with each field, in words. */
export function problemsOf(fields: SignUpFields): Problems {
  const { name, lastName, email, repeatedEmail, password, repeatedPassword } = fields
  return {
    name: nameProblem(name),
    lastName: nameProblem(lastName),
    email: said(validateAll(['nonEmpty', 'email'], email)),
    repeatedEmail: repeatedEmail === email ? undefined : texts.validatorEmailsDiffer,
    password: said(validateAll(['nonEmpty', 'password'], password)),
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
  return said(validateAll(['name'], name))
}

const words = {
  validatorNonEmpty: texts.validatorNonEmpty,
  validatorEmail: texts.validatorEmail,
  validatorPassword: texts.validatorPassword,
  validatorName: texts.validatorName,
} as const

const said = (reason: string | undefined): string | undefined => words[reason as keyof typeof words]

/** Which of the password's rules are kept: all of them when the password is good enough. */
export const passwordHints = (password: string) => ({
  numbers: /\d/.test(password),
  capitalLetter: /[A-Z]/.test(password),
  letterLength: password.length >= 8,
  specialCharacters: containsSpecialCharacter(password),
})
