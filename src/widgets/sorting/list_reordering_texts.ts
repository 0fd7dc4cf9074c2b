import { defineTexts } from '../../kernel/texts'

export const listReorderingTexts = defineTexts({
  move: (name: string) => `Move ${name}`,
  moves: { first: 'To the top', up: 'Up one', down: 'Down one', last: 'To the bottom' },
  place: (name: string, place: number, count: number) => `${name} is now ${place} of ${count}`,
})
