import { defineTexts } from '../../kernel/texts'

/** Messages about feeders that can appear on any page. */
export const feederMessageTexts = defineTexts({
  success: (name: string) => `${name} has fed.`,
  jammed: (name: string) => `${name} didn’t feed: its motor is jammed. Free it, then try again.`,
  empty: (name: string) => `${name} didn’t feed: its hopper is empty. Refill it, then try again.`,
  failed: (name: string) => `${name} didn’t feed. Check it before you try again.`,
  timedOut: (name: string) => `${name} didn’t answer in time. It may still feed.`,
  disconnected: (name: string) => `${name} lost its signal. It may have fed.`,
  unknown: (name: string) => `${name} didn’t say whether it fed. Check its feed usage before you try again.`,
  notTaken: (name: string) => `${name} doesn’t seem to have gotten your request. Check it before you try again.`,
  notSupported: (name: string) => `${name} can’t be reached right now. Try again after its next sync.`,
  refused: (name: string) => `${name} didn’t feed: your request didn’t reach it. Try again.`,
  stoppedMeasuring: (name: string) =>
    `${name} stopped measuring because the app was closed. Start again when you’re there.`,
})
