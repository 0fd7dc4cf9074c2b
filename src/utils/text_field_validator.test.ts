/*
 * Runs sample values through the shared rules, then checks the order in which violations are
 * reported. Rules run in the order given, the first failure wins, and a form's own rule comes
 * after them. A comparison with another field can go ahead of that chain.
 */
import { expect, it, vi } from 'vitest'
import { type TextFieldValidator, validateAll, validateMatch } from './text_field_validator'

// Each row holds a validator, values it accepts and values it rejects. A name has 2 to 30
// characters, hence the 30 and 31 times "x".
it.each<[TextFieldValidator, string[], string[]]>([
  [
    'name',
    ['Jo', 'Mary-Ann O.Hill', 'x'.repeat(30), 'Müller', 'Müller', 'O’Neil', "d'Arc", 'Łukasz', '李娜'],
    ['J', '-Jo', 'Jo..Ann', 'x'.repeat(31), "O''Neil", 'Jo!', 'Jo@Ann'],
  ],
  ['cameraName', ['CREEK 2', 'A_B.C-D'], ['', 'Creek', 'CREEK/2']],
  [
    'email',
    ['a.b+c@creek.example.com', '"any thing"@creek.com', 'a@[10.0.0.1]'],
    ['a@creek', 'a..b@creek.com', 'a b@creek.com', 'a@creek.c', '@creek.com'],
  ],
  ['password', ['Abcdefg1!', 'ABCDEFG1`', 'Abcdefg1\\'], ['Abcdefg1', 'abcdefg1!', 'Abcdefgh!', 'Abcd1!']],
  ['nonEmpty', [' a', '0'], ['', '   ', '\t']],
])('%s accepts only valid values', (validator, sound, broken) => {
  expect(sound.filter(value => validateAll([validator], value))).toEqual([])
  expect(broken.filter(value => !validateAll([validator], value))).toEqual([])
})

it('returns the first error, and runs the form’s own rule last', () => {
  const ownRule = vi.fn(() => 'isTaken' as const)
  expect(validateAll(['nonEmpty', 'email'], '', ownRule)).toBe('validatorNonEmpty')
  expect(validateAll(['nonEmpty', 'email'], 'creek', ownRule)).toBe('validatorEmail')
  // Has to precede the next call, which passes both rules and therefore does run the own rule.
  expect(ownRule).not.toHaveBeenCalled()
  expect(validateAll(['nonEmpty', 'email'], 'a@creek.com', ownRule)).toBe('isTaken')
  expect(validateAll(['nonEmpty', 'email'], 'a@creek.com')).toBeUndefined()
})

it('reports that an empty repetition doesn’t match', () => {
  const repeated = (value: string, email: string) =>
    validateMatch(value, email) ?? validateAll(['nonEmpty', 'email'], value)
  expect(repeated('', 'a@creek.com')).toBe('validatorNotMatch')
  expect(repeated('', '')).toBe('validatorNonEmpty')
  expect(repeated('a@creek.com', 'a@creek.com')).toBeUndefined()
})
