// Annotations store their colours as "#rrggbb".

export function darkenHex(color: string, percent: number): string {
  // The lower bound matters when `percent` exceeds 100, which would otherwise give negative
  // channels.
  const [red, green, blue] = channelsOf(color).map((channel) =>
    Math.round(Math.max(0, channel * (1 - percent / 100))),
  ) as Channels
  return rgbToHex(red, green, blue)
}

/**
 * Expects whole numbers from 0 to 255; a fraction would put a point into the text.
 */
export const rgbToHex = (red: number, green: number, blue: number) =>
  `#${[red, green, blue].map((channel) => channel.toString(16).padStart(2, '0')).join('')}`

/** Returns a CSS colour. Also accepts "#rgb". */
export const hexToRGBA = (color: string, opacity = 1) => `rgba(${channelsOf(color).join(', ')}, ${opacity})`

type Channels = [red: number, green: number, blue: number]

function channelsOf(color: string): Channels {
  const digits = color.slice(1)
  // Doubles each digit of the short form: "0f8" becomes "00ff88", which gives 0, 255 and 136.
  const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  const value = Number.parseInt(long, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}
