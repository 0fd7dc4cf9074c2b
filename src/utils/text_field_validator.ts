// What the app's text fields accept. A failed rule is told by its key; the forms have the words.

const rules = {
  /** People's names, in any language. An accent may be a character of its own. */
  name: {
    pattern: /^[\p{L}\p{N}]([._'’-](?![._'’-])|[\p{L}\p{M}\p{N}\s]){0,28}[\p{L}\p{M}\p{N}\s]$/u,
    reason: 'validatorName',
  },
  cameraName: {
    pattern: /^[A-Z0-9_. -]+$/,
    reason: 'validatorCameraName',
  },
  email: {
    pattern:
      /^(([^<>()[\]\\.,;:\s@"]+(\.[^<>()[\]\\.,;:\s@"]+)*)|(".+"))@((\[[0-9]{1,3}\.[0-9]{1,3}\.[0-9]{1,3}\.[0-9]{1,3}])|(([a-zA-Z\-0-9]+\.)+[a-zA-Z]{2,}))$/,
    reason: 'validatorEmail',
  },
  password: {
    pattern: /^(?=.*[A-Z])(?=.*\d)(?=.*[!#$%&'"()*+,-./:;<=>?@[\\\]^_`{|}~]).{8,}$/,
    reason: 'validatorPassword',
  },
  nonEmpty: {
    pattern: /^(?!\s*$).+/,
    reason: 'validatorNonEmpty',
  },
} as const

const specialCharacter = /[!#$%&'"()*+,-./:;<=>?@[\\\]^_`{|}~]/

export type TextFieldValidator = keyof typeof rules
export type ValidatorReason = (typeof rules)[TextFieldValidator]['reason']

/**
 * The reason of the first rule that the value breaks, undefined when it keeps them all. A screen's own rule comes last
 * and is only asked about a value that is sound otherwise.
 */
export function validateAll<OwnReason = never>(
  validators: readonly TextFieldValidator[],
  value: string,
  additionalRule?: () => OwnReason | undefined,
): ValidatorReason | OwnReason | undefined {
  const broken = validators.find(validator => !rules[validator].pattern.test(value))
  return broken ? rules[broken].reason : additionalRule?.()
}

/**
 * For a field that repeats another one. Ask it first, so that an empty repetition is told that it differs:
 * `validateMatch(repeated, email) ?? validateAll(['nonEmpty', 'email'], repeated)`.
 */
export function validateMatch(value: string, other: string): 'validatorNotMatch' | undefined {
  return value === other ? undefined : 'validatorNotMatch'
}

export function containsSpecialCharacter(text: string): boolean {
  return specialCharacter.test(text)
}
