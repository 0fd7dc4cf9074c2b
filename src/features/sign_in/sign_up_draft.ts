import { provideWhileFlowIsOpen } from '../../kernel/scope'
import { signInFlow } from './sign_in_routes'
import type { SignUpFields } from './sign_up_validation'

const empty: SignUpFields = {
  name: '',
  lastName: '',
  email: '',
  repeatedEmail: '',
  password: '',
  repeatedPassword: '',
}

/** Keeps what the user has typed in the sign-up form, in case they leave it and return. Passwords aren't kept. */
export class SignUpDraft {
  static readonly provided = provideWhileFlowIsOpen(signInFlow, () => new SignUpDraft())

  #fields = empty
  /** A valid phone number, or empty. */
  phone = ''

  get fields(): SignUpFields {
    return this.#fields
  }

  /** Prefills the email address from the login page, unless the form already has one. */
  prefillEmail(email: string): void {
    if (this.#fields.email === '') this.#fields = { ...this.#fields, email }
  }

  set fields(typed: SignUpFields) {
    this.#fields = { ...typed, password: '', repeatedPassword: '' }
  }
}
