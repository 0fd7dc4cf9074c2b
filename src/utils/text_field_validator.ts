// Validation of text fields. The functions return the key of the violated rule, for which each form has its own error
// message.

const rules = {
  /** Names of people in any language, including combining accents. */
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
export type ViolatedTextFieldRule = (typeof rules)[TextFieldValidator]['reason']

/** Returns the reason of the first violated rule, or undefined. `additionalRule` is only checked if all others pass. */
export function validateAll<OwnReason = never>(
  validators: readonly TextFieldValidator[],
  value: string,
  additionalRule?: () => OwnReason | undefined,
): ViolatedTextFieldRule | OwnReason | undefined {
  const violated = validators.find(validator => !rules[validator].pattern.test(value))
  return violated ? rules[violated].reason : additionalRule?.()
}

/**
 * Validates a field that repeats another one. Call this first, so that an empty field is reported as a mismatch:
 * `validateMatch(repeated, email) ?? validateAll(['nonEmpty', 'email'], repeated)`.
 */
export function validateMatch(value: string, other: string): 'validatorNotMatch' | undefined {
  return value === other ? undefined : 'validatorNotMatch'
}

export function containsSpecialCharacter(text: string): boolean {
  return specialCharacter.test(text)
}
