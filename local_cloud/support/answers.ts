const answersByQuestion = {
  'My camera is offline': `A camera that stays silent has nearly always lost **power** or **signal**. Check these in order:

1. Open the camera and look at the screen. Is it dark? Put in fresh batteries, all of one kind.
2. Turn the switch to **OFF**, wait 30 seconds, then to **ON**.
3. Wait for the signal bars. With none, move the camera or its antenna higher.

It shows up in the app within ten minutes.`,
  'No new photos arrive': `Your camera may be taking photos without sending them.

- Does it have a plan, with photos left this month?
- Is **Send photos** set to *Once a day*? Then they come together.
- Is the memory card full? Erase it in the camera's settings.`,
  'The battery drains fast': `These use the most power, the worst first:

| What | Better |
| --- | --- |
| Videos at night | Photos |
| Photos sent right away | Twice a day |
| Weak signal | An antenna higher up |

Below 20 °F alkaline batteries last half as long. Lithium ones don't mind.`,
  'The signal is weak': `Two steps up the tree often bring a whole bar.

1. Fasten the antenna upright, away from the trunk.
2. Face it toward open ground.
3. Look at the bars on the camera's screen after a minute.`,
  'Photos are dark or blurred': `Wipe the glass first: spiders love its warmth. At night anything closer than 10 feet turns white, and animals that run are blurred. If its settings have **Less blur at night**, set that to *Strong*.`,
  'The memory card has an error': `Erasing helps in most cases. It deletes what is on the card; photos in your account stay.

1. Open the camera's settings in the app.
2. Tap **Erase** beside the memory card.
3. If the error comes back, use a new card of 32 GB, class 10.`,
  'How do I change my plan?': `Open **Account**, then **Plans**, and choose the camera. A larger plan starts right away, a smaller one with the next month.`,
  'How do I share a camera?': `Open the camera in the list and tap **Share**. Type the email of the other person, and choose what they can do. The camera shows up in their app.`,
  'How do I update the firmware?': `The camera card says when there is something new. Tap it while the battery is above half. The camera is back after about ten minutes.`,
  'Too many photos of nothing': `Grass and twigs in the sun set the camera off.

- Cut what moves within 15 feet.
- Turn the camera north.
- If its settings have **Motion sensitivity**, set that to *Low*.`,
} as const satisfies Readonly<Record<string, string>>

const answers: Readonly<Record<string, string>> = answersByQuestion

/** The questions that the assistant's greeting offers as buttons. */
export const commonQuestions = Object.keys(answers)

export const greeting = 'Hello! I know your cameras and feeders.'
export const offer = 'What can I help you with? Choose a question, or write your own.'

export function answerTo(question: string): string {
  return answers[question] ?? `I’ll look into that: “${question}”. Which camera is it about?`
}

/** A very long answer, to test how the app copes with it. */
export const longAnswer = Array.from({ length: 40 }, (_, step) => {
  const words = 'Turn the camera off and on again, and check that its light blinks twice before you close the door. '
  return `## Step ${step + 1}\n\n${words.repeat(2)}\n\n- **First** the batteries\n- then the card`
}).join('\n\n')
