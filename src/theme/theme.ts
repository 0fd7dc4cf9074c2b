/*
 * Builds the Material UI theme once, when the module loads. The palette maps this folder's colours
 * to the library's roles, and the component overrides set what those roles don't cover, such as
 * shapes and the states of switches. Font sizes are in rem and follow the root font size, whereas
 * plain numbers such as a height of 44 are pixels and stay fixed. The line height of `body2` is a
 * ratio: 20 / 14 gives 20 pixels for 14 pixel text and grows with it. Switch tracks and the
 * slider's rail need an opacity of 1, since the library's defaults would make their colours
 * translucent.
 */
import { createTheme } from '@mui/material/styles'
import { colors } from './colors'

/**
 * The browser takes the first family that is available, from left to right. The theme's text
 * styles inherit this list unless they set their own `fontFamily`.
 */
const font = 'Gotham, Montserrat, sans-serif'

/** The looks of the ordinary controls. Everything else takes its colours and text styles from this folder's sheets. */
export const theme = createTheme({
  palette: {
    mode: 'dark',
    primary: { main: colors.primary, contrastText: colors.onPrimary },
    secondary: { main: colors.secondary, contrastText: colors.onSecondary },
    error: { main: colors.error, contrastText: colors.onError },
    success: { main: colors.success },
    background: { default: colors.surface, paper: colors.surfaceContainerHighest },
    text: { primary: colors.onSurface, secondary: colors.onSurfaceVariant },
    divider: colors.greyText,
  },
  typography: {
    fontFamily: font,
    button: { fontSize: '0.875rem', fontWeight: 500, letterSpacing: -0.3, textTransform: 'none' },
    body1: { fontSize: '1rem', letterSpacing: -0.3, lineHeight: 1.5 },
    body2: { fontSize: '0.875rem', letterSpacing: -0.25, lineHeight: 20 / 14 },
  },
  transitions: { duration: { enteringScreen: 200, leavingScreen: 150 } },
  components: {
    MuiButton: {
      defaultProps: { disableElevation: true },
      styleOverrides: { root: { minHeight: 44, borderRadius: 100, paddingInline: 24 } },
    },
    MuiIconButton: { styleOverrides: { root: { width: 44, height: 44, color: 'inherit' } } },
    MuiCard: { styleOverrides: { root: { backgroundColor: '#000' } } },
    MuiTextField: { defaultProps: { variant: 'filled', fullWidth: true } },
    MuiSwitch: {
      styleOverrides: {
        switchBase: {
          color: colors.outline,
          '&.Mui-checked': { color: colors.surfaceContainerHighest },
          '&.Mui-checked + .MuiSwitch-track': { backgroundColor: colors.success, opacity: 1 },
        },
        track: { backgroundColor: colors.surfaceContainerHighest, opacity: 1 },
      },
    },
    MuiSlider: { styleOverrides: { track: { color: colors.onSurface }, rail: { color: colors.outline, opacity: 1 } } },
    MuiChip: {
      styleOverrides: {
        root: { backgroundColor: colors.secondaryContainer, border: 0, fontSize: '0.75rem', fontWeight: 500 },
        icon: { width: 16, height: 16, color: colors.onSurface },
      },
    },
    MuiMenu: {
      styleOverrides: {
        paper: { borderRadius: 8, backgroundColor: `color-mix(in srgb, ${colors.primary} 7%, ${colors.surface})` },
      },
    },
    MuiToggleButton: {
      styleOverrides: {
        root: {
          borderRadius: 100,
          paddingInline: 12,
          borderColor: colors.outline,
          color: colors.onSurface,
          '&.Mui-selected, &.Mui-selected:hover': {
            backgroundColor: colors.tertiaryContainer,
            borderColor: colors.tertiaryContainer,
            color: colors.onTertiaryContainer,
          },
        },
      },
    },
  },
})
