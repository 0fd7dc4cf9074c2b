import { defineTexts } from '../../kernel/texts'

export const sortingTexts = defineTexts({
  move: (name: string) => `Move ${name}`,
  moves: { first: 'To the top', up: 'One up', down: 'One down', last: 'To the end' },
  place: (name: string, place: number, count: number) => `${name} is now ${place} of ${count}`,
})
