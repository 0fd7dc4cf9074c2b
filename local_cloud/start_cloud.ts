import type { AddressInfo } from 'node:net'
import { Cloud } from './cloud'
import { accountFamily } from './families/account'
import { controlFamily } from './families/control'
import { devicesFamily } from './families/devices'
import { feedersFamily } from './families/feeders'
import { flagsFamily } from './families/flags'
import { galleryFamily } from './families/gallery'
import { galleryChangesFamily } from './families/gallery_changes'
import { groupsFamily } from './families/groups'
import { landFamily } from './families/land'
import { mediaFilesFamily } from './families/media_files'
import { notificationsFamily } from './families/notifications'
import { onDemandFamily } from './families/on_demand'
import { plansFamily } from './families/plans'
import { servicesFamily } from './families/services'
import { sharingFamily } from './families/sharing'
import { signInFamily } from './families/sign_in'
import { forUsers } from './family'
import { serve } from './server'

/** For signed-in users. A new family is a file in `families/` and a line here. */
const families = [
  accountFamily,
  devicesFamily,
  onDemandFamily,
  groupsFamily,
  sharingFamily,
  plansFamily,
  feedersFamily,
  galleryChangesFamily,
  galleryFamily,
  notificationsFamily,
  servicesFamily,
]

interface Ports {
  /** 0 takes any free one. */
  readonly cloud: number
  readonly media: number
}

export async function startCloud(ports: Ports) {
  const cloud = new Cloud()
  const media = await serve(ports.media, cloud, [mediaFilesFamily])
  cloud.mediaPort = portOf(media)
  const main = await serve(ports.cloud, cloud, [
    controlFamily,
    flagsFamily,
    landFamily,
    signInFamily,
    ...families.map(forUsers),
  ])
  return {
    url: `http://localhost:${portOf(main)}`,
    mediaUrl: `http://localhost:${cloud.mediaPort}`,
    stop: () => {
      main.close()
      media.close()
    },
  }
}

const portOf = (server: { address(): AddressInfo | string | null }) => (server.address() as AddressInfo).port
