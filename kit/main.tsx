import { createRoot } from 'react-dom/client'
import '@fontsource/montserrat/latin-400.css'
import '@fontsource/montserrat/latin-500.css'
import '@fontsource/montserrat/latin-700.css'
import '../src/theme/base.css'
import { applyColors } from '../src/theme/colors'
import { KitPage } from './kit_page'

applyColors(document.documentElement)
const place = document.getElementById('app')
if (place) createRoot(place).render(<KitPage />)
