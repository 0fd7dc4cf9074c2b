import styles from './startup_prompt_illustrations.module.css'

/** Contour lines of two hills. For each hill, the first line is the one at the top. */
const contours = [
  'M112 78c10-12 30-12 36 0s-4 24-20 24-26-12-16-24z',
  'M96 76c14-24 52-26 66-4s-2 48-32 48-46-24-34-44z',
  'M76 74c20-38 84-42 104-8s0 76-50 76-72-36-54-68z',
  'M52 70C80 16 176 12 204 58s8 108-74 108S28 116 52 70z',
  'M318 156c8-10 26-10 32 2s-6 20-18 20-20-12-14-22z',
  'M300 154c12-20 48-22 62 0s-8 42-32 42-42-22-30-42z',
  'M280 150c18-34 78-38 98-4s-8 70-50 70-66-34-48-66z',
  'M256 146c24-52 116-58 146-8s0 98-76 98-92-46-70-90z',
]

/** Areas of rain, from light to heavy. */
const rain = [
  ['#2f7fd0', 'M150 30c30-30 92-36 128-8s70 20 76 58-34 52-74 50-62 22-104 4-62-66-26-104z'],
  ['#2fa56b', 'M182 48c24-20 62-22 88-2s48 18 50 40-26 32-54 30-48 12-74 0-36-46-10-68z'],
  ['#d9b23a', 'M222 62c14-10 34-8 46 4s6 28-14 30-32 4-42-8-4-18 10-26z'],
] as const

const cameras = [
  [92, 132],
  [236, 84],
  [344, 172],
] as const

/** Illustration of a map with cameras and approaching rain. */
export function RainyMapIllustration() {
  return (
    <svg
      data-testid="importantUpdate_image"
      className={styles.picture}
      viewBox="0 0 412 223"
      preserveAspectRatio="xMidYMid slice"
      aria-hidden="true"
    >
      <rect width="412" height="223" fill="#26302b" />
      <path d="M-4 196c50-8 66-40 112-34s52 40 98 30 40-52 84-66 70 8 126-12v113H-4z" fill="#2c3a31" />
      <path
        d="M-4 178c44 0 62-26 104-20s56 44 104 30 38-54 84-68 74 4 128-14"
        fill="none"
        stroke="#3d6d8f"
        strokeWidth="7"
      />
      <g fill="none" stroke="#eee" strokeOpacity="0.13" strokeWidth="1.5">
        {contours.map(line => (
          <path key={line} d={line} />
        ))}
      </g>
      {rain.map(([color, area]) => (
        <path key={color} d={area} fill={color} fillOpacity="0.38" />
      ))}
      {cameras.map(([x, y]) => (
        <g key={x} transform={`translate(${x} ${y})`}>
          <path d="M0 0c-9-11-13-16-13-23a13 13 0 0 1 26 0c0 7-4 12-13 23z" fill="#eee" />
          <circle cy="-23" r="6" fill="#d90003" />
        </g>
      ))}
    </svg>
  )
}

const stars = [
  [86, 66],
  [146, 40],
  [206, 30],
  [266, 40],
  [326, 66],
] as const
const star = 'M0-11l3.2 7 7.6.8-5.7 5.1L6.7 9.4 0 5.6l-6.7 3.8 1.6-7.5-5.7-5.1 7.6-.8z'

/** The fir trees on the ridge: x, y and height. */
const firs = [
  [28, 168, 44],
  [52, 172, 58],
  [78, 176, 40],
  [318, 176, 38],
  [342, 172, 60],
  [370, 168, 46],
  [394, 166, 34],
] as const
const fir = 'M0-1l.14.3h-.07l.15.3h-.08L.32 0h-.64l.18-.4h-.08l.15-.3h-.07z'

/** Illustration for the request to rate the app: five stars above a forest. */
export function FiveStarRatingIllustration() {
  return (
    <svg
      data-testid="rateApp_image"
      className={styles.picture}
      viewBox="0 0 412 223"
      preserveAspectRatio="xMidYMid slice"
      aria-hidden="true"
    >
      <rect width="412" height="223" fill="#22283a" />
      <path d="M0 128l60-30 48 24 70-44 62 40 54-26 118 50v81H0z" fill="#2a3348" />
      <path d="M0 166c70 14 120 18 206 16s150-8 206-18v59H0z" fill="#161b22" />
      {firs.map(([x, y, height]) => (
        <path key={x} d={fir} transform={`translate(${x} ${y + 6}) scale(${height})`} fill="#161b22" />
      ))}
      {stars.map(([x, y]) => (
        <path key={x} d={star} transform={`translate(${x} ${y})`} fill="#fcdfa6" />
      ))}
    </svg>
  )
}
