import { expect, it } from 'vitest'
import { validateAll } from '../../utils/text_field_validator'
import { passwordHints, type SignUpFields, validateSignUp } from './sign_up_validation'

const validFields: SignUpFields = {
  name: 'Anna',
  lastName: ' Müller ',
  email: 'anna@example.com',
  repeatedEmail: 'anna@example.com',
  password: 'Rotwild#1',
  repeatedPassword: 'Rotwild#1',
}

it.each<[Partial<SignUpFields>, keyof SignUpFields]>([
  [{ name: 'A' }, 'name'],
  [{ name: '-Anna' }, 'name'],
  [{ lastName: 'Mül!er' }, 'lastName'],
  [{ email: 'anna@example', repeatedEmail: 'anna@example' }, 'email'],
  [{ repeatedEmail: '' }, 'repeatedEmail'],
  [{ password: 'rotwild#1', repeatedPassword: 'rotwild#1' }, 'password'],
  [{ repeatedPassword: 'Rotwild#2' }, 'repeatedPassword'],
])('reports one invalid field for %o', (change, field) => {
  const wrong = Object.entries(validateSignUp({ ...validFields, ...change })).filter(([, problem]) => problem)
  expect(wrong.map(([name]) => name)).toEqual([field])
})

it('accepts names with apostrophes, spaces and accents', () => {
  for (const lastName of ['O’Neil', "d'Arcy", 'Núñez', 'Łoś', 'van der Berg']) {
    expect(Object.values(validateSignUp({ ...validFields, lastName })).every(problem => !problem)).toBe(true)
  }
})

it('shows all hints as met exactly if the password is valid', () => {
  for (const password of ['', 'Abcdefg1!', 'Abc 12! x', 'abcdefg1!', 'ABCDEFGH!', 'Abcdefg1', 'Ab1!']) {
    const isKept = Object.values(passwordHints(password)).every(Boolean)
    expect([password, isKept]).toEqual([password, validateAll(['password'], password) === undefined])
  }
})
