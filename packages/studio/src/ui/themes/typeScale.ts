import { textScale } from './textScale.ts'

interface Font {
  weight: number
  /** In pixels for those who read texts of the usual size, as the others are. */
  size: number
  lineHeight: number
  letterSpacing: number
}

const font = (weight: number, size: number, lineHeight: number, letterSpacing = 0): Font => ({
  weight,
  size,
  lineHeight,
  letterSpacing,
})

/** How every text looks. Style sheets name a style by `composes: label-medium from global`. */
export const typeScale = {
  displayLarge: font(600, 37, 41, -1.11),
  displayMedium: font(600, 33, 38, -0.99),
  headlineLarge: font(600, 29, 35, -0.87),
  headlineMedium: font(600, 25, 30, -0.5),
  headlineSmall: font(600, 21, 25, -0.42),
  titleLarge: font(500, 18, 23),
  titleMedium: font(500, 15, 20),
  bodyMedium: font(400, 15, 20),
  bodySmall: font(400, 13, 17),
  labelLarge: font(500, 15, 20),
  labelMedium: font(500, 13, 17),
  labelSmall: font(500, 11, 15),
}

export type TextStyle = keyof typeof typeScale

export const fontFamily = '"Matter", "Figtree Variable", system-ui, sans-serif'

/** For a canvas that writes or measures text. */
export const canvasFont = (style: TextStyle): string =>
  `${typeScale[style].weight} ${typeScale[style].size * textScale}px ${fontFamily}`
