import { expect, it } from 'vitest'
import { validateAll } from '../../utils/text_field_validator'
import { passwordHints, problemsOf, type SignUpFields } from './sign_up_rules'

const sound: SignUpFields = {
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
])('%o is wrong in one field alone', (change, field) => {
  const wrong = Object.entries(problemsOf({ ...sound, ...change })).filter(([, problem]) => problem)
  expect(wrong.map(([name]) => name)).toEqual([field])
})

it('takes people by their own names', () => {
  for (const lastName of ['O’Neil', "d'Arcy", 'Núñez', 'Łoś', 'van der Berg']) {
    expect(Object.values(problemsOf({ ...sound, lastName })).every(problem => !problem)).toBe(true)
  }
})

it('has hints that are all kept exactly when the password is good', () => {
  for (const password of ['', 'Abcdefg1!', 'Abc 12! x', 'abcdefg1!', 'ABCDEFGH!', 'Abcdefg1', 'Ab1!']) {
    const isKept = Object.values(passwordHints(password)).every(Boolean)
    expect([password, isKept]).toEqual([password, validateAll(['password'], password) === undefined])
  }
})
