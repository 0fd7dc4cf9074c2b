import { appLink, isOpenAppLink, leaveOpenPages } from '../../domain/home/app_link'
import { Router } from '../../kernel/router'
import { camerasRoute } from './cameras_routes'

export const appLinks = [
  appLink({
    find: url => (isOpenAppLink(url) && (url.pathname.endsWith('/home') || url.search === '') ? 'home' : undefined),
    async open(get) {
      const router = get(Router)
      if ((await leaveOpenPages(get)) && router.currentRoutePath !== camerasRoute.path) router.navigate(camerasRoute)
    },
  }),
]
