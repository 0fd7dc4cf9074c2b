import 'temporal-polyfill/global'
import { createRoot } from 'react-dom/client'
import '../src/theme/fonts.css'
import '../src/theme/base.css'
import '../src/theme/contrast_themes.css'
import { applyThemeColors } from '../src/theme/colors'
import { KitPage } from './kit_page'

applyThemeColors(document.documentElement)
const place = document.getElementById('app')
if (place) createRoot(place).render(<KitPage />)
