import { drag } from '../e2e/touch'
import { type BenchSetup, openPhone, type Phone, signIn } from './phone'
import { print, printHeading, tasks } from './report'

const swipes = 8

/** Measures swiping through the charts of a weather station, by day and by longer periods. */
export async function benchStation(setup: BenchSetup): Promise<void> {
  const phone = await openPhone(setup)
  await signIn(phone, setup)
  await openStation(phone)
  printHeading('Weather station', 'main thread blocked')
  for (const period of ['Day', 'Week', 'Month', '3 months']) {
    await phone.page.getByRole('radio', { name: period, exact: true }).check({ force: true })
    await phone.page.waitForTimeout(4000)
    await phone.takeLongTasks()
    for (let times = 0; times < swipes; times += 1) {
      await drag(phone.page, [60, 600], [260, 0])
      await phone.page.waitForTimeout(900)
    }
    print(`${swipes} swipes by ${period.toLowerCase()}`, tasks(await phone.takeLongTasks()))
  }
  await phone.page.context().close()
}

async function openStation({ page }: Phone): Promise<void> {
  const station = page.getByRole('button', { name: /^Readings from/ })
  const list = page.getByTestId('camerasPage-list-container')
  while (!(await station.isVisible())) {
    await list.evaluate(each => each.scrollTo(0, each.scrollHeight))
    await page.waitForTimeout(300)
  }
  await station.click()
  await page.getByRole('heading', { name: 'Temperature' }).first().waitFor()
}
