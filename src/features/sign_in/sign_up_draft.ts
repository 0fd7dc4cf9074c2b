import { inFlow } from '../../kernel/scope'
import { signInFlow } from './sign_in_routes'
import type { SignUpFields } from './sign_up_rules'

const empty: SignUpFields = {
  name: '',
  lastName: '',
  email: '',
  repeatedEmail: '',
  password: '',
  repeatedPassword: '',
}

/** What somebody has typed to get an account, for when they go back and come again. Passwords have to be typed anew. */
export class SignUpDraft {
  static readonly provided = inFlow(signInFlow, () => new SignUpDraft())

  #fields = empty
  /** A whole number, or none. */
  phone = ''

  get fields(): SignUpFields {
    return this.#fields
  }

  /** From who has tried to log in with it. What stands in the form already counts more. */
  startWith(email: string): void {
    if (this.#fields.email === '') this.#fields = { ...this.#fields, email }
  }

  set fields(typed: SignUpFields) {
    this.#fields = { ...typed, password: '', repeatedPassword: '' }
  }
}
